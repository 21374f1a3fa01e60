import { useEffect, useRef } from 'react'
import { drumIconNameForPitch, pitchesOf } from '../../../song/note_entry/note_scale.ts'
import { TamaroIcon } from '../../../ui/themes/TamaroIcon.tsx'
import { connectFingers, keyOf } from '../connectFingers.ts'
import styles from './Jam.module.css'
import type { KeysProps } from './PianoLayout.tsx'

/** The bass drum first. */
const pads = pitchesOf('drum').toReversed().slice(0, 16)

/** Four rows of pads on an upright screen, with the bass drum below, or a single one. */
export function DrumLayout({ fingers, activePitches }: KeysProps) {
  const board = useRef<HTMLDivElement>(null)
  useEffect(() => connectFingers(board.current as HTMLElement, fingers, { slides: false }), [fingers])
  return (
    <div ref={board} className={styles.pads}>
      {pads.map((pitch) => (
        <div
          key={`${pitch}`}
          {...keyOf(pitch)}
          className={styles.pad}
          data-active={activePitches.has(pitch) || undefined}
        >
          <TamaroIcon
            icon={drumIconNameForPitch(pitch) ?? 'instrumentDrums'}
            width={20}
            color="currentColor"
          />
        </div>
      ))}
    </div>
  )
}
