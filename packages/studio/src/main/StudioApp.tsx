import {
  useDeferredValue,
  useEffect,
  useInsertionEffect,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import type { ErrorReportingService } from '../app/error_reporting/ErrorReportingService.ts'
import { t } from '../i18n/strings.ts'
import { Button } from '../ui/controls/Button.tsx'
import { afterSilence } from '../ui/loading/afterSilence.ts'
import type { Loading } from '../ui/loading/Loading.ts'
import { closeModals, shownModals } from '../ui/modal/showModal.ts'
import { ErrorBoundary } from '../ui/pages/ErrorBoundary.tsx'
import { LoadFrame } from '../ui/pages/LoadFrame.tsx'
import { ComingSign } from '../ui/router/NextPageSign.tsx'
import type { Router } from '../ui/router/Router.ts'
import { OverlayHosts } from '../ui/snack_bar/OverlayHosts.tsx'
import { showThemeMode, type ThemeService } from '../ui/themes/ThemeService.ts'
import { leavePicture } from './first_picture/leavePicture.ts'
import { RouterView } from './RouterView.tsx'
import styles from './StudioApp.module.css'
import type { StartedApp } from './startUp.ts'

interface Props {
  app: Loading<StartedApp>
  errorReporting: ErrorReportingService
  themeService: ThemeService
}

/** The root of all screens: waits for the start, and offers another one when it fails. */
export function StudioApp({ app, errorReporting, themeService }: Props) {
  useLayoutEffect(() => {
    showThemeMode(themeService.mode)
    const subscription = themeService.stream.subscribe(showThemeMode)
    return () => subscription.unsubscribe()
  }, [themeService])
  // To show the first page takes a while. Touches get their turn meanwhile.
  const loaded = useDeferredValue(useSyncExternalStore(app.subscribe, app.read))
  const isFirst = !loaded.answer
  const press = useRef<() => void>(undefined)
  // Before the new page is laid out: its styles go with it, and all would have to be laid out once more.
  useInsertionEffect(() => {
    if (!isFirst) press.current = leavePicture()
  }, [isFirst])
  useEffect(() => press.current?.(), [isFirst])
  return (
    <ErrorBoundary errorReporting={errorReporting}>
      <LoadFrame
        loaded={loaded}
        errorReporting={errorReporting}
        // The frame of the first screen may stand behind it.
        waiting={isFirst ? <ComingSign /> : undefined}
      >
        {(started) => <RoutedApp {...started} errorReporting={errorReporting} />}
      </LoadFrame>
      {loaded.isLoading && <SlowStart />}
    </ErrorBoundary>
  )
}

/** Lets people begin anew while the start goes on: an app on the home screen has no button of the browser for that. */
function SlowStart() {
  const [isSlow, setSlow] = useState(false)
  useEffect(() => afterSilence(() => setSlow(true)), [])
  if (!isSlow) return null
  return (
    <div className={styles.slowStart}>
      <Button onPress={() => location.reload()}>{t.common.retry}</Button>
    </div>
  )
}

function RoutedApp({
  router,
  snackBarMessenger,
  errorReporting,
}: StartedApp & Pick<Props, 'errorReporting'>) {
  useEffect(() => router.subscribe(closeModals), [router])
  return (
    <>
      <RouterView router={router} errorReporting={errorReporting} />
      <OverlayHosts snackBars={snackBarMessenger} />
      <ModalBackButton router={router} />
    </>
  )
}

/** Lets the browser's back button close what lies over the page before it leaves that. */
function ModalBackButton({ router }: { router: Router }) {
  const modals = useSyncExternalStore(shownModals.subscribe, shownModals.read)
  const top = modals.findLast(({ isOpen }) => isOpen)
  useEffect(() => top && router.holdBack(() => !top.options.isPersistent && top.close()), [router, top])
  return null
}
