import { Pitch } from '@quavella/qpitch/Pitch'
import type { FingerPlace, PlayingFingers } from './PlayingFingers.ts'

/** What names the pitch of a key's element. */
export const keyOf = (pitch: Pitch) => ({ 'data-pitch': `${pitch}`, 'data-testid': `${pitch}` })

interface Options {
  /** Fingers go on from key to key; else each stays with the one that it struck. */
  readonly slides: boolean
}

/** Lets any number of fingers play the keys on a surface. Answers how to stop, which lifts them all. */
export function connectFingers(
  surface: HTMLElement,
  fingers: PlayingFingers,
  { slides }: Options,
): () => void {
  const connection = new AbortController()
  const { signal } = connection
  const listen = (type: string, listener: (event: PointerEvent) => void) =>
    surface.addEventListener(type, listener as EventListener, { signal })
  const lift = ({ pointerId }: PointerEvent) => fingers.up(pointerId)
  const liftAll = () => fingers.keepOn([])

  const placeOf = ({ clientX, clientY }: PointerEvent): FingerPlace => {
    const element = document.elementFromPoint(clientX, clientY)
    const name = element?.closest<HTMLElement>('[data-pitch]')?.dataset.pitch
    if (name !== undefined) return Pitch.getByName(name)
    return surface.contains(element) ? 'between' : 'outside'
  }

  listen('pointerdown', (event) => {
    if (event.button !== 0) return
    // The first finger on the screen: whatever the others did, they are gone.
    if (event.pointerType === 'touch' && event.isPrimary) liftAll()
    surface.setPointerCapture(event.pointerId)
    if (slides) fingers.down(event.pointerId, placeOf(event))
    else fingers.strike(event.pointerId, placeOf(event))
  })
  if (slides) listen('pointermove', (event) => fingers.slide(event.pointerId, placeOf(event)))
  for (const type of ['pointerup', 'pointercancel', 'lostpointercapture']) listen(type, lift)
  // A long press is a long note.
  surface.addEventListener('contextmenu', (event) => event.preventDefault(), { signal })
  document.addEventListener('visibilitychange', () => document.hidden && liftAll(), { signal })
  // A mouse may be let go in another window.
  window.addEventListener('blur', liftAll, { signal })

  return () => {
    connection.abort()
    liftAll()
  }
}
