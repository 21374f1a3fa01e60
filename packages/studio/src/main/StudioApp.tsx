import { useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import type { ErrorReportingService } from '../app/error_reporting/ErrorReportingService.ts'
import { t } from '../i18n/strings.ts'
import { ComingHome } from '../screens/organizer/home/ComingHome.tsx'
import { Button } from '../ui/controls/Button.tsx'
import type { Loading } from '../ui/loading/Loading.ts'
import { closeModals, shownModals } from '../ui/modal/showModal.ts'
import { ErrorBoundary } from '../ui/pages/ErrorBoundary.tsx'
import { LoadFrame } from '../ui/pages/LoadFrame.tsx'
import type { Router } from '../ui/router/Router.ts'
import { OverlayHosts } from '../ui/snack_bar/OverlayHosts.tsx'
import type { ThemeMode, ThemeService } from '../ui/themes/ThemeService.ts'
import { isHomeNext } from './isHomeNext.ts'
import { RouterView } from './RouterView.tsx'
import styles from './StudioApp.module.css'
import type { StartedApp } from './startUp.ts'

/** In milliseconds. Who has heard nothing for so long may begin anew, while the start goes on. */
const patience = 15_000

interface Props {
  app: Loading<StartedApp>
  errorReporting: ErrorReportingService
  themeService: ThemeService
}

/** The root of all screens: waits for the start, and offers another one when it fails. */
export function StudioApp({ app, errorReporting, themeService }: Props) {
  useLayoutEffect(() => {
    const { style } = document.documentElement
    const show = (mode: ThemeMode) => {
      style.colorScheme = mode === 'system' ? '' : mode
    }
    show(themeService.mode)
    const subscription = themeService.stream.subscribe(show)
    return () => subscription.unsubscribe()
  }, [themeService])
  const loaded = useSyncExternalStore(app.subscribe, app.read)
  return (
    <ErrorBoundary errorReporting={errorReporting}>
      <LoadFrame
        loaded={loaded}
        errorReporting={errorReporting}
        waiting={isHomeNext() ? <ComingHome /> : undefined}
      >
        {(started) => <RoutedApp {...started} errorReporting={errorReporting} />}
      </LoadFrame>
      {loaded.isLoading && <SlowStart />}
    </ErrorBoundary>
  )
}

/** An app on the home screen has no button of the browser that loads it anew. */
function SlowStart() {
  const [isSlow, setSlow] = useState(false)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(() => setSlow(true), patience)
    }
    // Each answer, and each file of the app.
    const arrivals = new PerformanceObserver(wait)
    arrivals.observe({ type: 'resource' })
    wait()
    return () => {
      arrivals.disconnect()
      clearTimeout(timer)
    }
  }, [])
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
