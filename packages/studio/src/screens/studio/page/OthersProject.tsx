import { t } from '../../../i18n/strings.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { StatusPage } from '../../../ui/pages/StatusPage.tsx'
import { useRouter } from '../../../ui/router/useRouter.ts'

/** For whoever comes to a project that is not theirs, as after they have left it, or logged in in the place of somebody else. */
export function OthersProject() {
  const { go } = useRouter()
  return (
    <StatusPage title={t.common.errorLoading} message={t.common.othersProject}>
      <Button primary onPress={() => go('/')}>
        {t.common.goToProjects}
      </Button>
    </StatusPage>
  )
}
