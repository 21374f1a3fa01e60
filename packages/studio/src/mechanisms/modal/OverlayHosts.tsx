import { lazy, Suspense } from 'react'
import { SnackBarHost } from '../snack_bar/SnackBarHost.tsx'
import type { SnackBarMessenger } from '../snack_bar/SnackBarMessenger.ts'

// The first screen shows without it. A modal that is shown before it is there waits.
const ModalHost = lazy(async () => ({ default: (await import('./ModalHost.tsx')).ModalHost }))

/** What lies over every screen. The app renders it once, after its screens. */
export const OverlayHosts = ({ snackBars }: { snackBars: SnackBarMessenger }) => (
  <>
    <SnackBarHost messenger={snackBars} />
    <Suspense>
      <ModalHost />
    </Suspense>
  </>
)
