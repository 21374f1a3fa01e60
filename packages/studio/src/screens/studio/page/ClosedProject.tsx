import { t } from '../../../i18n/strings.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { StatusPage } from '../../../ui/pages/StatusPage.tsx'
import { useRouter } from '../../../ui/router/useRouter.ts'

interface Props {
  /** Why it doesn't open, and won't later. */
  message: string
}

/**
 * For whoever comes to a project that is deleted, or not theirs, as after they have left it, or logged in in the place of
 * somebody else.
 */
export function ClosedProject({ message }: Props) {
  const { go } = useRouter()
  return (
    <StatusPage title={t.common.errorLoading} message={message}>
      <Button primary onPress={() => go('/')}>
        {t.common.goToProjects}
      </Button>
    </StatusPage>
  )
}
