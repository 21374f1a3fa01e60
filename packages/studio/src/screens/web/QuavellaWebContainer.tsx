/*
 * Joins the frame of the website to the app. A WebView drives the iframe and reports to a
 * WebExperience, which answers through the callbacks given to it here, so that its decisions
 * become React state for the banner, the failure and the load indicator. The way back from the
 * experience to the view leads through a ref, since the view is made later and needs the
 * experience first.
 */
import { Origins } from '@quavella/qapirequest/Origins'
import { OfflineException } from '@quavella/qapirequest/RemoteException'
import { useEffect, useRef, useState } from 'react'
import type { Named } from '../../services/Services.ts'
import { LoadIndicator } from '../../ui/controls/LoadIndicator.tsx'
import { LoadFailed } from '../../ui/pages/LoadFailed.tsx'
import type { RouteExtras } from '../../ui/router/RouteExtras.ts'
import { useRouter } from '../../ui/router/useRouter.ts'
import { NativeOptInBanner } from './NativeOptInBanner.tsx'
import { QuavellaWeb } from './QuavellaWeb.tsx'
import { WebExperience, type WebExperienceServices } from './WebExperience.ts'
import { WebView } from './WebView.ts'

type Props = RouteExtras['/quavella_web'] &
  WebExperienceServices &
  Named<'ErrorReportingService' | 'QuavellaWebService'>

/** The website in the app: the web experience, or a single page of it when there is a title. */
export function QuavellaWebContainer({ path, title, ...services }: Props) {
  const router = useRouter()
  const frame = useRef<HTMLIFrameElement>(null)
  const view = useRef<WebView>(undefined)
  const [isLoading, setLoading] = useState(true)
  const [failure, setFailure] = useState<Error>()
  const [isBannerAllowed, setBannerAllowed] = useState(false)
  const [isDialogOpen, setDialogOpen] = useState(false)
  // Made in the state initializer so that it outlives renders together with what it remembers. It
  // keeps the services, router and path of the first render; later props do not reach it.
  const [experience] = useState(
    () =>
      new WebExperience(services, router, {
        setBannerAllowed,
        setDialogOpen,
        setFailed(hasFailed) {
          const message = 'The website did not answer'
          setFailure(hasFailed ? new OfflineException({ message, uri: path, statusCode: 0 }) : undefined)
          // Either outcome ends the loading: a visited page reports false, a missing answer true.
          setLoading(false)
        },
        goBack: () => view.current?.goBack(),
      }),
  )

  const { errorReportingService, quavellaWebService } = services
  const isSinglePage = title !== undefined
  // The iframe is rendered in every case, so the ref is filled by the time the effect runs.
  useEffect(() => {
    const webView = new WebView(frame.current as HTMLIFrameElement, experience)
    view.current = webView
    // Only the full website can be steered through the service; a single page leaves the
    // controller alone, in the cleanup too.
    if (!isSinglePage) quavellaWebService.controller = webView
    return () => {
      webView.dispose()
      if (!isSinglePage) quavellaWebService.controller = undefined
    }
  }, [experience, isSinglePage, quavellaWebService])

  function retry() {
    // The failure is not cleared here. It stays until a page is visited and the experience reports
    // success.
    setLoading(true)
    view.current?.reload()
  }

  return (
    <QuavellaWeb
      ref={frame}
      title={title}
      address={Origins.web + path}
      banner={
        isBannerAllowed &&
        !isDialogOpen && <NativeOptInBanner onTryNow={() => router.push('/native_opt_in')} />
      }
    >
      {failure && <LoadFailed error={failure} errorReporting={errorReportingService} onRetry={retry} />}
      {isLoading && <LoadIndicator />}
    </QuavellaWeb>
  )
}
