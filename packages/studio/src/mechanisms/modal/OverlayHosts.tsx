import { SnackBarHost } from '../snack_bar/SnackBarHost.tsx'
import type { SnackBarMessenger } from '../snack_bar/SnackBarMessenger.ts'
import { ModalHost } from './ModalHost.tsx'

/** What lies over every screen. The app renders it once, after its screens. */
export const OverlayHosts = ({ snackBars }: { snackBars: SnackBarMessenger }) => (
  <>
    <SnackBarHost messenger={snackBars} />
    <ModalHost />
  </>
)
