import { browserSessionCookies } from '../app/client/SessionCookies.ts'
import { hasShownOptOutWelcome } from '../app/navigation/NavigationService.ts'
import { nativeStudio } from '../app/navigation/StudioToggleService.ts'

const isAt = (...places: string[]) =>
  places.some((place) => location.pathname === import.meta.env.BASE_URL + place)

/** Whoever is signed in still goes on from there at once. */
export const isAtEntrance = (): boolean => isAt('', 'login')

/** Whether the user's projects will show first, as far as this device can tell. */
export const isHomeNext = (): boolean =>
  browserSessionCookies.userId !== undefined &&
  [hasShownOptOutWelcome, nativeStudio].every((key) => localStorage.getItem(String(key)) === 'true') &&
  (isAt('home') || isAtEntrance())
