import '../ui/themes/appStyles.ts'
import { Origins } from '@quavella/qapirequest/Origins'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { LocaleChangeObserver } from '../i18n/locale_activation.ts'
import { t } from '../i18n/strings.ts'
import { TranslationProvider } from '../i18n/TranslationProvider.tsx'
import { createEntryServices } from '../services/rootServices.ts'
import { connectPresses } from '../ui/gestures/connectPresses.ts'
import { followInputMethod } from '../ui/gestures/followInputMethod.ts'
import { followPageZoom } from '../ui/gestures/followPageZoom.ts'
import { Loading } from '../ui/loading/Loading.ts'
import { canvasFont } from '../ui/themes/typeScale.ts'
import { keepBuild } from './keepBuild.ts'
import { hasAllItNeeds, hasWebAssembly } from './needs.ts'
import { StudioApp } from './StudioApp.tsx'
import { startUp } from './startUp.ts'

async function keepForOffline(firstPage: Promise<void>) {
  // The files of all pages are some megabytes. Those of the first one matter more.
  await firstPage
  if (!(await keepBuild())) return
  const registration = await navigator.serviceWorker.register(`${import.meta.env.BASE_URL}service-worker.js`)
  // The browser would look for a newer one by itself, but seconds later. An older one may not show what is kept now.
  await registration.update()
}

/** Done when there is something to see, which may be a failure. */
function start(root: HTMLElement): Promise<void> {
  const entry = createEntryServices()
  const errorReporting = entry.ErrorReportingService
  errorReporting.setup()
  connectPresses()
  followInputMethod()
  followPageZoom()
  // Text on a canvas is painted twice when its font comes late.
  void document.fonts.load(canvasFont('labelSmall'))
  const app = new Loading(() => startUp(entry))
  root.replaceChildren()
  createRoot(root, { onCaughtError: errorReporting.reportFailedBuild }).render(
    <StrictMode>
      <TranslationProvider>
        <StudioApp app={app} errorReporting={errorReporting} themeService={entry.ThemeService} />
      </TranslationProvider>
    </StrictMode>,
  )
  return app.ready
}

/** The page says already that the browser is too old, in English. That is wrong where it lacks something else. */
async function refuse({ firstElementChild: sentence }: HTMLElement) {
  const reason = !isSecureContext ? 'notSecure' : hasWebAssembly() ? 'browserTooOld' : 'noWebAssembly'
  if (reason !== 'browserTooOld') sentence?.replaceChildren()
  await LocaleChangeObserver.start()
  if (sentence) sentence.textContent = t.app[reason]
}

Origins.web = location.origin
const root = document.getElementById('root') as HTMLElement
const firstPage = isSecureContext && hasAllItNeeds() ? start(root) : refuse(root)

if (import.meta.env.PROD) {
  keepForOffline(firstPage).catch(() => {
    // Without a network there is no newer version, and a browser that forbids workers shows the app all the same.
  })
}
