import type { Pitch } from '@quavella/qpitch/Pitch'
import { type KeyboardEvent, memo } from 'react'
import { pitchesOf } from '../../song/note_entry/note_scale.ts'
import styles from './NoteEditor.module.css'

const drums = pitchesOf('drum').toSorted((a, b) => a.midiPitch - b.midiPitch)

/** What screen readers call it, of a drum one of the names in the text. */
export const spokenName = (pitch: Pitch, drumNames?: string): string =>
  drumNames?.split(', ')[drums.indexOf(pitch)] ?? `${pitch}`

interface Props {
  pitch: Pitch
  drumNames?: string | undefined
  /** The tab key leads to it, and arrows to the others. */
  isEntry: boolean
}

/** Lets keyboards and screen readers press the key that it lies on. Fingers go through it. */
export const KeyButton = memo(({ pitch, drumNames, isEntry }: Props) => (
  <button
    type="button"
    className={styles.press}
    aria-label={spokenName(pitch, drumNames)}
    tabIndex={isEntry ? 0 : -1}
  />
))

const directions: Record<string, readonly [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** Moves the focus to the next key in the direction of an arrow. */
export function moveBetweenKeys(event: KeyboardEvent<HTMLElement>): void {
  const direction = directions[event.key]
  if (!direction) return
  event.preventDefault()
  const [right, down] = direction
  const from = (event.target as HTMLElement).getBoundingClientRect()
  let [next, nearest]: [HTMLElement | undefined, number] = [undefined, Number.POSITIVE_INFINITY]
  for (const button of event.currentTarget.querySelectorAll('button')) {
    const { left, top } = button.getBoundingClientRect()
    const [x, y] = [left - from.left, top - from.top]
    const ahead = x * right + y * down
    // What lies straight ahead comes first.
    const distance = ahead + 4 * Math.abs(x * down + y * right)
    if (ahead > 1 && distance < nearest) [next, nearest] = [button, distance]
  }
  next?.focus()
}
