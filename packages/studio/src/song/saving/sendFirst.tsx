import { t } from '../../i18n/strings.ts'
import { AsyncTextButton } from '../../ui/controls/AsyncTextButton.tsx'
import { Button } from '../../ui/controls/Button.tsx'
import { CtaDialog } from '../../ui/modal/Modal.ts'
import { openModal } from '../../ui/modal/showModal.ts'
import type { UnsentWork } from './UnsentWork.ts'

/** In milliseconds. What is sent sooner is nobody's concern. */
const askAfter = 3000

interface Options {
  /** Fails when the service can't be reached: then there is nothing to decide, and this fails too. */
  readonly reachService: () => Promise<unknown>
  /** What becomes of the work otherwise. */
  readonly message: string
  readonly goOnAnyway: string
}

/**
 * Sends what waits before the user does something after which it can't be sent. When that takes long, they decide. Answers
 * whether to go on.
 */
export async function sendFirst(
  unsentWork: Pick<UnsentWork, 'send'>,
  { reachService, message, goOnAnyway }: Options,
): Promise<boolean> {
  const end = new AbortController()
  const sent = unsentWork.send(end.signal)
  const late = new Promise<false>((resolve) => setTimeout(() => resolve(false), askAfter))
  if (await Promise.race([sent, late])) return true
  try {
    await reachService()
  } catch (error) {
    end.abort()
    throw error
  }

  const question = openModal(
    new CtaDialog<'go on'>({
      title: t.user.settings.unsavedTitle,
      content: () => message,
      actions: (close) => (
        <>
          <AsyncTextButton onPress={() => close('go on')}>{goOnAnyway}</AsyncTextButton>
          <Button primary onPress={() => close()}>
            {t.common.cancel}
          </Button>
        </>
      ),
    }),
  )
  void sent.then((isSent) => isSent && question.close('go on'))
  const answer = await question.closed
  end.abort()
  return answer === 'go on'
}
