import { useInRouterContext, useNavigate } from 'react-router'
import { t } from '../../i18n/strings.ts'
import { ErrorClass } from '../error_reporting/ErrorClass.ts'
import { Button } from './Button.tsx'
import { StatusPage } from './StatusPage.tsx'

interface WaysOutProps {
  errorReporting: { unexpectedErrorShown(): void }
  /** The project that was open in the studio. */
  projectId?: string | undefined
}

function WaysOut({ errorReporting, projectId }: WaysOutProps) {
  const navigate = useNavigate()

  function leave(path: string, state?: object) {
    // First of all: the next error opens this page again.
    errorReporting.unexpectedErrorShown()
    return navigate(path, { state })
  }

  return (
    <>
      {projectId !== undefined && (
        <Button primary onPress={() => leave('/studio', { projectId })}>
          {t.common.goBackToStudio}
        </Button>
      )}
      <Button onPress={() => leave('/')}>{t.common.goToProjects}</Button>
    </>
  )
}

/** Stands for a page, or a part of one, that failed in a way nobody foresaw. */
export function UnexpectedError({ error, ...rest }: WaysOutProps & { error: unknown }) {
  const errorClass = ErrorClass.fromError(error)
  return (
    <StatusPage
      picture={errorClass === ErrorClass.noNetwork ? 'no-connection' : 'unexpected-error'}
      title={errorClass.userFacingShortDescription}
      message={errorClass.userFacingDescription}
    >
      {useInRouterContext() && <WaysOut {...rest} />}
    </StatusPage>
  )
}
