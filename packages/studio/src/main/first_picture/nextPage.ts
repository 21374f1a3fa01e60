import { browserSessionCookies } from '../../app/client/SessionCookies.ts'
import { hasShownOptOutWelcome } from '../../app/navigation/NavigationService.ts'
import { nativeStudio } from '../../app/navigation/StudioToggleService.ts'
import { readSketch, type SongSketch } from '../../screens/studio/page/keptSketch.ts'
import type { RouteExtras } from '../../ui/router/RouteExtras.ts'
import { keptWithPage } from '../../ui/router/Router.ts'

const isAt = (...places: string[]) =>
  places.some((place) => location.pathname === import.meta.env.BASE_URL + place)

/** Whoever is signed in still goes on from there at once. */
export const isAtEntrance = (): boolean => isAt('', 'login')

/** Whose picture the build draws into the page. */
export type NextPage = 'start' | 'home' | 'studio' | 'emptyStudio'

/** Which of them shows first, as far as this device can tell, and what it knows of the song. */
export function findNextPage(): { name: NextPage; sketch?: Partial<SongSketch> } | undefined {
  if (browserSessionCookies.userId === undefined)
    return isAt('', 'home', 'studio') ? { name: 'start' } : undefined
  const isAtWork = [hasShownOptOutWelcome, nativeStudio].every(
    (key) => localStorage.getItem(String(key)) === 'true',
  )
  if (!isAtWork) return undefined
  if (isAt('home') || isAtEntrance()) return { name: 'home' }
  const { projectId } = { ...keptWithPage().extra } as Partial<RouteExtras['/studio']>
  if (!isAt('studio') || projectId === undefined) return undefined
  const sketch = readSketch(projectId)
  return { name: sketch?.isEmpty ? 'emptyStudio' : 'studio', sketch: sketch ?? {} }
}
