import { lazy, Suspense } from 'react'
import { SnackBarHost } from './SnackBarHost.tsx'
import type { SnackBarMessenger } from './SnackBarMessenger.ts'

/** After the first screen, and again when the network fails it: everything else works meanwhile. */
async function loadModalHost() {
  // Not every browser tells when it is idle.
  await new Promise((resolve) =>
    'requestIdleCallback' in globalThis
      ? requestIdleCallback(resolve, { timeout: 1000 })
      : setTimeout(resolve, 200),
  )
  while (true) {
    try {
      return { default: (await import('../modal/ModalHost.tsx')).ModalHost }
    } catch {
      await new Promise((resolve) => setTimeout(resolve, 3000))
    }
  }
}

// A modal that is shown before it is there waits.
const ModalHost = lazy(loadModalHost)

/** What lies over every screen. The app renders it once, after its screens. */
export const OverlayHosts = ({ snackBars }: { snackBars: SnackBarMessenger }) => (
  <>
    <SnackBarHost messenger={snackBars} />
    <Suspense>
      <ModalHost />
    </Suspense>
  </>
)
