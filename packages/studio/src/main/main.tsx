import '@fontsource-variable/figtree/index.css'
import '../mechanisms/themes/tokens.css'
import '../mechanisms/themes/type.css'
import '../mechanisms/themes/page.css'
import { lazy, StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { SetupPage } from '../experiences/setup/SetupPage.tsx'
import { connectPresses } from '../mechanisms/gestures/connectPresses.ts'

async function keepForOffline() {
  const { serviceWorker } = navigator
  const registration = await serviceWorker.register(`${import.meta.env.BASE_URL}service-worker.js`)
  // The browser would look for a newer version by itself, but seconds later.
  if (serviceWorker.controller) await registration.update()
}

// Written out in full, so that the build can leave the demo out.
const Page =
  import.meta.env.DEV && location.pathname === `${import.meta.env.BASE_URL}tamaro_demo`
    ? lazy(async () => ({ default: (await import('../mechanisms/themes/TamaroDemo.tsx')).TamaroDemo }))
    : SetupPage

connectPresses()

createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <Page />
  </StrictMode>,
)

if (import.meta.env.PROD) {
  keepForOffline().catch(() => {
    // Without a network there is no newer version, and a browser that forbids workers shows the app all the same.
  })
}
