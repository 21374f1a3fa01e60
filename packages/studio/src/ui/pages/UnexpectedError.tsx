import { t } from '../../i18n/strings.ts'
import { Button } from '../controls/Button.tsx'
import { ErrorClass } from '../error_reporting/ErrorClass.ts'
import { useRouterIfAny } from '../router/useRouter.ts'
import { StatusPage } from './StatusPage.tsx'

interface Props {
  error: unknown
  errorReporting: { unexpectedErrorShown(): void }
  /** The project that was open in the studio. */
  projectId?: string | undefined
}

/** Stands for a page, or a part of one, that failed in a way nobody foresaw. */
export function UnexpectedError({ error, errorReporting, projectId }: Props) {
  const router = useRouterIfAny()
  const errorClass = ErrorClass.fromError(error)

  function leave(go: () => Promise<void>) {
    // First of all: the next error opens this page again.
    errorReporting.unexpectedErrorShown()
    return go()
  }

  return (
    <StatusPage
      picture={errorClass === ErrorClass.noNetwork ? 'no-connection' : 'unexpected-error'}
      title={errorClass.userFacingShortDescription}
      message={errorClass.userFacingDescription}
    >
      {router && projectId !== undefined && (
        <Button primary onPress={() => leave(() => router.go('/studio', { projectId }))}>
          {t.common.goBackToStudio}
        </Button>
      )}
      {router && <Button onPress={() => leave(() => router.go('/'))}>{t.common.goToProjects}</Button>}
    </StatusPage>
  )
}
