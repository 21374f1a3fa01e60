import type { Pitch } from '@quavella/qpitch/Pitch'
import { useEffect, useRef } from 'react'
import { t } from '../../../i18n/strings.ts'
import { KeyButton, moveBetweenKeys } from '../KeyButton.tsx'
import styles from './Jam.module.css'
import { type KeysProps, keyOf, useKeys } from './useKeys.ts'

/** An octave in each row, the highest on top. */
function rowsOf(pitches: readonly Pitch[]): readonly (readonly Pitch[])[] {
  const highest = pitches.at(-1)
  if (!highest) return []
  return [...Map.groupBy(pitches, (pitch) => Math.trunc(pitch.distanceTo(highest) / 12)).values()].reverse()
}

/** A keyboard without black and white: all keys of the scale, and nothing between them. */
export function PianoLayout({ pitches, notes, activePitches }: KeysProps & { pitches: readonly Pitch[] }) {
  const keyboard = useRef<HTMLDivElement>(null)
  const fingers = useKeys(keyboard, notes, { slides: true })
  // Keys that go away would sound for ever.
  useEffect(() => fingers.keepOn(pitches), [fingers, pitches])

  const rows = rowsOf(pitches)
  return (
    <div
      ref={keyboard}
      className={styles.keyboard}
      role="toolbar"
      aria-label={t.contributor.keys}
      onKeyDown={moveBetweenKeys}
    >
      {rows.map((row) => (
        <div key={`${row[0]}`} className={styles.octave}>
          {row.map((pitch) => (
            <div key={`${pitch}`} {...keyOf(pitch, activePitches)} className={styles.key}>
              <span className={styles.name} aria-hidden>{`${pitch}`}</span>
              <KeyButton pitch={pitch} isEntry={pitch === rows[0]?.[0]} />
            </div>
          ))}
        </div>
      ))}
    </div>
  )
}
