import { ignored } from '@quavella/qutils/promises'
import { t } from '../i18n/strings.ts'
import type { Named } from '../services/Services.ts'
import { Button } from '../ui/controls/Button.tsx'
import { CtaDialog } from '../ui/modal/Modal.ts'
import { showModal } from '../ui/modal/showModal.ts'
import { routeTable } from './routes/routeTable.ts'

type Needs = Named<'AuthenticatedClient' | 'Router' | 'SnackBarService'>

/** In milliseconds. Somebody may be logging in right here, and has the new session in a moment. */
const takeUpDelay = 2000

const otherUser = () =>
  new CtaDialog({
    title: t.common.changesOfOther,
    content: () => undefined,
    actions: (close) => (
      <Button primary onPress={() => close()}>
        {t.organizer.ok}
      </Button>
    ),
  })

/** Leads to the log-in when the user's session has ended, and says so when somebody else has one now. */
export function followSession({ authenticatedClient: client, router, snackBarService }: Needs): void {
  const pathOnScreen = () => router.read().at(-1)?.place.path
  let isAsking = false

  async function leadToStart() {
    await router.go('/')
    // At the top, since the way back in is at the bottom.
    const bottomMargin = innerHeight - 96
    await snackBarService.showSnackBar(t.app.errorLoggedOutMessage, { bottomMargin, duration: 4000 })
  }

  client.onSessionEnd(() => {
    const path = pathOnScreen()
    const route = routeTable.find((entry) => entry.path === path)
    if (route?.allowAnonymous !== false) return
    // Nobody is taken out of a song, where they may be singing.
    if (path === '/studio') void snackBarService.showSnackBar(t.app.errorLoggedOutMessage, { duration: 4000 })
    else void leadToStart()
  })

  /** For whoever comes back to this window, after something has happened in another one. */
  async function takeUpSession() {
    if (!client.hasOtherSession || isAsking) return
    if (!client.hasAuthenticatedCookie()) {
      await ignored(client.refreshCSRFToken())
      if (pathOnScreen() === '/studio') await leadToStart()
      return
    }
    // The same person has logged in again, and goes on with their song.
    if (!client.hasOtherUser && pathOnScreen() === '/studio') {
      await ignored(client.refreshCSRFToken())
      return
    }
    isAsking = true
    if (client.hasOtherUser) await showModal(otherUser())
    location.replace(import.meta.env.BASE_URL)
  }
  addEventListener('focus', () => {
    if (client.hasOtherSession) setTimeout(takeUpSession, takeUpDelay)
  })
}
