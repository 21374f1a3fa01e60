import { RemoteException } from '@quavella/qapirequest/RemoteException'
import { useEffect } from 'react'
import { useInRouterContext, useNavigate } from 'react-router'
import { t } from '../../i18n/strings.ts'
import { ErrorClass } from '../error_reporting/ErrorClass.ts'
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

function CancelButton() {
  const navigate = useNavigate()
  return <AsyncTextButton onPress={() => navigate('/')}>{t.common.cancel}</AsyncTextButton>
}

/** Stands for what could not be loaded, and reports why. */
export function LoadFailed({ onRetry, error, errorReporting }: Props) {
  const isRouted = useInRouterContext()
  useEffect(() => errorReporting.reportException(error), [error, errorReporting])
  return (
    <StatusPage title={t.common.errorLoading} {...describe(error)}>
      <Button primary onPress={onRetry}>
        {t.common.retry}
      </Button>
      {isRouted && <CancelButton />}
    </StatusPage>
  )
}
