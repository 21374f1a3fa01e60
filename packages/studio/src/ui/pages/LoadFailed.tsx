import { OfflineException, RemoteException } from '@quavella/qapirequest/RemoteException'
import { simpleBackoff } from '@quavella/qutils/TaskRetry'
import { useEffect, useEffectEvent, useRef } from 'react'
import { t } from '../../i18n/strings.ts'
import { AsyncTextButton } from '../controls/AsyncTextButton.tsx'
import { Button } from '../controls/Button.tsx'
import type { Press } from '../controls/usePreventDoublePress.ts'
import { ErrorClass } from '../error_reporting/ErrorClass.ts'
import { useRouterIfAny } from '../router/useRouter.ts'
import { StatusPage } from './StatusPage.tsx'

interface Props {
  onRetry: Press
  error: unknown
  errorReporting: { reportException(error: unknown): void }
}

/** In milliseconds: how soon to try again where the network seems to be there, and the longest that this grows to. */
const firstPause = 2000
const longestPause = 30_000

/** Whether nobody has answered, which passes by itself. */
const isUnanswered = (error: unknown): boolean =>
  error instanceof OfflineException || ErrorClass.fromError(error) === ErrorClass.noNetwork

function describe(error: unknown) {
  const isOffline = error instanceof RemoteException && !navigator.onLine
  const errorClass = isOffline ? ErrorClass.noNetwork : ErrorClass.fromError(error)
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
  const retry = useEffectEvent(() => void onRetry())
  const leadToStart = useEffectEvent(() => void router?.go('/'))
  const pause = useRef(firstPause)
  useEffect(() => {
    if (ErrorClass.fromError(error) === ErrorClass.loggedOut) leadToStart()
    if (!isUnanswered(error)) return
    addEventListener('online', retry)
    // That event may have come while this was being loaded, or before anything could be reached.
    const timer = navigator.onLine ? setTimeout(retry, pause.current) : undefined
    if (timer) pause.current = simpleBackoff(pause.current, longestPause)
    return () => {
      removeEventListener('online', retry)
      clearTimeout(timer)
    }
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
