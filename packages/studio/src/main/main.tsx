import '@fontsource-variable/figtree/index.css'
import '../mechanisms/themes/tokens.css'
import '../mechanisms/themes/type.css'
import '../mechanisms/themes/page.css'
import { Origins } from '@quavella/qapirequest/Origins'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { createContainer } from '../applications/container/createContainer.ts'
import { createEntryServices } from '../applications/container/services/rootServices.ts'
import { createRouter } from '../applications/router/createRouter.ts'
import { TranslationProvider } from '../i18n/TranslationProvider.tsx'
import { connectPresses } from '../mechanisms/gestures/connectPresses.ts'
import { RouterView } from '../mechanisms/router/RouterView.tsx'

async function keepForOffline() {
  const { serviceWorker } = navigator
  const registration = await serviceWorker.register(`${import.meta.env.BASE_URL}service-worker.js`)
  // The browser would look for a newer version by itself, but seconds later.
  if (serviceWorker.controller) await registration.update()
}

connectPresses()
Origins.web = location.origin

const { get } = createContainer(createEntryServices())
const router = createRouter(get)
void router.start()

createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <TranslationProvider>
      <RouterView router={router} errorReporting={{ reportException: console.error }} />
    </TranslationProvider>
  </StrictMode>,
)

if (import.meta.env.PROD) {
  keepForOffline().catch(() => {
    // Without a network there is no newer version, and a browser that forbids workers shows the app all the same.
  })
}
