import { Pitch } from '@quavella/qpitch/Pitch'
import { type RefObject, useEffect, useState } from 'react'
import { takeDrags } from '../../../ui/gestures/takeDrags.ts'
import { connectFingers } from '../connectFingers.ts'
import { type KeyPlace, type Notes, PlayingFingers } from './PlayingFingers.ts'

export interface KeysProps {
  notes: Notes
  activePitches: ReadonlySet<Pitch>
}

/** What makes an element the key of a pitch. */
export const keyOf = (pitch: Pitch, activePitches: ReadonlySet<Pitch>) => ({
  'data-pitch': `${pitch}`,
  'data-testid': `${pitch}`,
  'data-active': activePitches.has(pitch) || undefined,
})

/** Lets fingers play the keys on a surface. */
export function useKeys(
  surface: RefObject<HTMLElement | null>,
  notes: Notes,
  options: { slides: boolean },
): PlayingFingers {
  const [fingers] = useState(() => new PlayingFingers(notes, options))
  useEffect(() => {
    const element = surface.current as HTMLElement
    const disconnect = connectFingers(element, fingers, (event) => keyAt(element, event))
    const connection = new AbortController()
    takeDrags(element, () => true, connection.signal)
    return () => {
      connection.abort()
      disconnect()
    }
  }, [surface, fingers])
  return fingers
}

/** A finger that slides keeps the target on which it came down. Buttons are pressed by what has no place. */
function keyAt(surface: HTMLElement, event: MouseEvent | KeyboardEvent): KeyPlace | undefined {
  const isButton = event instanceof KeyboardEvent || event.target instanceof HTMLButtonElement
  const element = isButton
    ? (event.target as Element)
    : document.elementFromPoint(event.clientX, event.clientY)
  const name = element?.closest<HTMLElement>('[data-pitch]')?.dataset.pitch
  if (name !== undefined) return Pitch.getByName(name)
  return surface.contains(element) ? 'between' : undefined
}
