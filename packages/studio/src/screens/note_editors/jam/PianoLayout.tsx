import type { Pitch } from '@quavella/qpitch/Pitch'
import { useEffect, useRef } from 'react'
import { connectFingers, keyOf } from '../connectFingers.ts'
import type { PlayingFingers } from '../PlayingFingers.ts'
import styles from './Jam.module.css'

export interface KeysProps {
  fingers: PlayingFingers
  activePitches: ReadonlySet<Pitch>
}

/** An octave in each row, the highest on top. */
function rowsOf(pitches: readonly Pitch[]): readonly (readonly Pitch[])[] {
  const highest = pitches.at(-1)
  if (!highest) return []
  return [...Map.groupBy(pitches, (pitch) => Math.trunc(pitch.distanceTo(highest) / 12)).values()].reverse()
}

/** A keyboard without black and white: all keys of the scale, and nothing between them. */
export function PianoLayout({ pitches, fingers, activePitches }: KeysProps & { pitches: readonly Pitch[] }) {
  const keyboard = useRef<HTMLDivElement>(null)
  useEffect(() => connectFingers(keyboard.current as HTMLElement, fingers, { slides: true }), [fingers])
  // Keys that go away would sound for ever.
  useEffect(() => fingers.keepOn(pitches), [fingers, pitches])

  return (
    <div ref={keyboard} className={styles.keyboard}>
      {rowsOf(pitches).map((row) => (
        <div key={`${row[0]}`} className={styles.octave}>
          {row.map((pitch) => (
            <div
              key={`${pitch}`}
              {...keyOf(pitch)}
              className={styles.key}
              data-active={activePitches.has(pitch) || undefined}
            >
              <span className={styles.name}>{`${pitch}`}</span>
            </div>
          ))}
        </div>
      ))}
    </div>
  )
}
