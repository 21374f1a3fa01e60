import { RemoteException } from '@quavella/qapirequest/RemoteException'
import { useEffect, useEffectEvent } from 'react'
import { t } from '../../i18n/strings.ts'
import { ErrorClass } from '../error_reporting/ErrorClass.ts'
import { useRouterIfAny } from '../router/useRouter.ts'
import { AsyncTextButton } from './AsyncTextButton.tsx'
import { Button } from './Button.tsx'
import { StatusPage } from './StatusPage.tsx'
import type { Press } from './usePreventDoublePress.ts'

interface Props {
  onRetry: Press
  error: unknown
  errorReporting: { reportException(error: unknown): void }
}

function describe(error: unknown) {
  const errorClass = ErrorClass.fromError(error)
  const isOffline = error instanceof RemoteException && !navigator.onLine
  return {
    picture: isOffline || errorClass === ErrorClass.noNetwork ? 'no-connection' : 'load-failed',
    message: isOffline ? t.common.offline : errorClass.userFacingDescription,
  } as const
}

/** Stands for what could not be loaded, and reports why. When there was no network it tries again once there is one. */
export function LoadFailed({ onRetry, error, errorReporting }: Props) {
  const router = useRouterIfAny()
  useEffect(() => errorReporting.reportException(error), [error, errorReporting])
  const retry = useEffectEvent(() => void onRetry())
  useEffect(() => {
    if (ErrorClass.fromError(error) !== ErrorClass.noNetwork) return
    addEventListener('online', retry)
    return () => removeEventListener('online', retry)
  }, [error])
  return (
    <StatusPage title={t.common.errorLoading} {...describe(error)}>
      <Button primary onPress={onRetry}>
        {t.common.retry}
      </Button>
      {router && <AsyncTextButton onPress={() => router.go('/')}>{t.common.cancel}</AsyncTextButton>}
    </StatusPage>
  )
}
