import type { AuthenticatedClient } from '../../../app/client/AuthenticatedClient.ts'
import { t } from '../../../i18n/strings.ts'
import type { UnsentWork } from '../../../song/saving/UnsentWork.ts'
import { AsyncTextButton } from '../../../ui/controls/AsyncTextButton.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { CtaDialog } from '../../../ui/modal/Modal.ts'
import { openModal } from '../../../ui/modal/showModal.ts'

/** In milliseconds. What is sent sooner is nobody's concern. */
const askAfter = 3000

/**
 * Sends what waits, since after the log-out it would lie on this device until the same person comes back. When that
 * takes long, they decide. Answers whether to log out. Fails when the service can't be reached: nobody else ends the
 * session.
 */
export async function askBeforeLogOut(
  unsentWork: Pick<UnsentWork, 'send'>,
  client: Pick<AuthenticatedClient, 'refreshCSRFToken'>,
): Promise<boolean> {
  const end = new AbortController()
  const sent = unsentWork.send(end.signal)
  const late = new Promise<false>((resolve) => setTimeout(() => resolve(false), askAfter))
  if (await Promise.race([sent, late])) return true
  try {
    await client.refreshCSRFToken()
  } catch (error) {
    end.abort()
    throw error
  }

  const question = openModal(
    new CtaDialog<'log out'>({
      title: t.user.settings.unsavedTitle,
      content: () => t.user.settings.unsavedMessage,
      actions: (close) => (
        <>
          <AsyncTextButton onPress={() => close('log out')}>{t.user.settings.logOutAnyway}</AsyncTextButton>
          <Button primary onPress={() => close()}>
            {t.common.cancel}
          </Button>
        </>
      ),
    }),
  )
  void sent.then((isSent) => isSent && question.close('log out'))
  const answer = await question.closed
  end.abort()
  return answer === 'log out'
}
