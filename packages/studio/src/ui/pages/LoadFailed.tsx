/*
 * Turns a failed load into a status page with a button to try again. The class of the error
 * chooses picture and words, and effects beside the page report the error, retry and lead to the
 * start page. The way out through the router is offered only where there is one.
 */
import { RemoteException } from '@quavella/qapirequest/RemoteException'
import { useEffect, useEffectEvent } from 'react'
import { t } from '../../i18n/strings.ts'
import { AsyncTextButton } from '../controls/AsyncTextButton.tsx'
import { Button } from '../controls/Button.tsx'
import type { Press } from '../controls/usePreventDoublePress.ts'
import { ErrorClass } from '../error_reporting/ErrorClass.ts'
import { useRetry } from '../loading/useRetry.ts'
import { useRouterIfAny } from '../router/useRouter.ts'
import { StatusPage } from './StatusPage.tsx'

interface Props {
  onRetry: Press
  error: unknown
  errorReporting: { reportException(error: unknown): void }
}

function describe(error: unknown) {
  // Being offline explains only a `RemoteException`; whatever else fails meanwhile is classed by
  // `fromError`.
  const isOffline = error instanceof RemoteException && !navigator.onLine
  const errorClass = isOffline ? ErrorClass.noNetwork : ErrorClass.fromError(error)
  // Decides the title alone: other errors share a general one, while their message still comes
  // from their class.
  const isKnown = errorClass === ErrorClass.noNetwork || errorClass === ErrorClass.noService
  return {
    picture: errorClass === ErrorClass.noNetwork ? 'no-connection' : 'load-failed',
    title: isKnown ? errorClass.userFacingShortDescription : t.common.errorLoading,
    message: isOffline ? t.common.offline : errorClass.userFacingDescription,
  } as const
}

/**
 * Stands for what could not be loaded, and reports why. When nobody answered, it tries again by itself. Whose
 * session has ended gets to the start page.
 */
export function LoadFailed({ onRetry, error, errorReporting }: Props) {
  const router = useRouterIfAny()
  useEffect(() => errorReporting.reportException(error), [error, errorReporting])
  useRetry(error, onRetry)
  // Reads the latest router without being a dependency, so a new router does not run the effect
  // below again for the same error.
  const leadToStart = useEffectEvent(() => void router?.go('/'))
  useEffect(() => {
    if (ErrorClass.fromError(error) === ErrorClass.loggedOut) leadToStart()
  }, [error])
  return (
    <StatusPage {...describe(error)}>
      <Button primary onPress={onRetry}>
        {t.common.retry}
      </Button>
      {router && <AsyncTextButton onPress={() => router.go('/')}>{t.common.cancel}</AsyncTextButton>}
    </StatusPage>
  )
}
