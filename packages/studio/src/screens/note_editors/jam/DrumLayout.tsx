/*
 * Lays out up to sixteen drum pitches, in the reverse of the order that `pitchesOf` gives, as a
 * toolbar of pads. The ref to the board goes to `useKeys` together with the receiver of the notes,
 * while `activePitches` comes from the caller and reaches each pad through `keyOf`, so what is
 * held is not kept here. A pitch that has no icon of its own gets the general drum icon.
 */
import { useRef } from 'react'
import { t } from '../../../i18n/strings.ts'
import { drumIconNameForPitch, pitchesOf } from '../../../song/note_entry/note_scale.ts'
import { TamaroIcon } from '../../../ui/themes/TamaroIcon.tsx'
import { KeyButton, moveBetweenKeys } from '../KeyButton.tsx'
import styles from './Jam.module.css'
import { type KeysProps, keyOf, useKeys } from './useKeys.ts'

/** The bass drum first. */
const pads = pitchesOf('drum').toReversed().slice(0, 16)

/** Four rows of square pads on an upright screen, with the bass drum below, or a single one. */
export function DrumLayout({ notes, activePitches }: KeysProps) {
  const board = useRef<HTMLDivElement>(null)
  useKeys(board, notes, { slides: false })
  return (
    <div className={styles.drums}>
      <div
        ref={board}
        className={styles.pads}
        role="toolbar"
        aria-label={t.contributor.drums}
        onKeyDown={moveBetweenKeys}
      >
        {pads.map((pitch) => (
          <div key={`${pitch}`} {...keyOf(pitch, activePitches)} className={styles.pad}>
            <TamaroIcon
              icon={drumIconNameForPitch(pitch) ?? 'instrumentDrums'}
              width={20}
              color="currentColor"
            />
            <KeyButton pitch={pitch} drumNames={t.contributor.drumNames} isEntry={pitch === pads[0]} />
          </div>
        ))}
      </div>
    </div>
  )
}
