import type { Pitch } from '@quavella/qpitch/Pitch'
import type { Note } from '@quavella/qproject/content/Note'
import { roundToPrecision } from '@quavella/qutils/numbers'
import { type KeyboardEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { localizeNumber } from '../../../i18n/locale.ts'
import { t } from '../../../i18n/strings.ts'
import { spokenName } from '../KeyButton.tsx'
import styles from './StepGrid.module.css'
import type { StepLayout } from './StepLayout.ts'

interface Props {
  layout: StepLayout
  drumNames: string | undefined
  /** The lane in which it begins. */
  home: Pitch
  onLength: (note: Note, length: number) => void
}

const movements: Record<string, readonly [lanes: number, columns: number]> = {
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  Home: [0, Number.NEGATIVE_INFINITY],
  End: [0, Number.POSITIVE_INFINITY],
}

const clamp = (index: number, { length }: readonly unknown[]) => Math.max(0, Math.min(index, length - 1))

/**
 * The one cell that keyboards and screen readers find. Arrows move it, with the shift key they change the length of its
 * note.
 */
export function StepCursor({ layout, drumNames, home, onLength }: Props) {
  const cell = useRef<HTMLDivElement>(null)
  // It stays where it is in the music when lanes or steps change.
  const [place, setPlace] = useState({ pitch: home, beat: 0 })
  const { pitches, columns, region, cellLength, step } = layout
  const lane = layout.laneOf(place.pitch)
  const index = clamp(
    columns.findLastIndex(({ start }) => start <= place.beat),
    columns,
  )
  const [pitch, column] = [pitches[lane], columns[index]]
  if (!pitch || !column) return null
  const note = layout.noteIn(lane, index)

  const onKeyDown = (event: KeyboardEvent) => {
    const movement = movements[event.key]
    if (!movement) return
    event.preventDefault()
    const [lanes, steps] = movement
    if (event.shiftKey) {
      if (!note || Math.abs(steps) !== 1) return
      const length = layout.lengthOf(layout.widthOf(note.length + steps * cellLength))
      if (length !== note.length) onLength(note, length)
      return
    }
    const next = pitches[clamp(lane + lanes, pitches)] ?? pitch
    const beat = columns[clamp(index + steps, columns)]?.start ?? 0
    flushSync(() => setPlace({ pitch: next, beat }))
    cell.current?.focus()
  }

  const { beatsPerBar } = region.tempo.timeSignature
  // As exactly as one says it: the end of a bar may round to the next one.
  const songBeat = roundToPrecision(region.startBeat + column.start, 100)
  const label = t.contributor.stepLabel({
    pitch: spokenName(pitch, drumNames),
    bar: Math.floor(songBeat / beatsPerBar) + 1,
    beat: localizeNumber((songBeat % beatsPerBar) + 1, 2),
  })
  // biome-ignore-start lint/a11y: a table of one cell can't lie over the others
  return (
    <div
      role="grid"
      aria-label={t.contributor.steps}
      aria-rowcount={pitches.length}
      aria-colcount={columns.length}
      onKeyDown={onKeyDown}
    >
      <div role="row" aria-rowindex={lane + 1}>
        <div
          // Screen readers speak what takes the focus, and not all of them what changes there.
          key={`${lane} ${index}`}
          ref={cell}
          role="gridcell"
          className={styles.cursor}
          aria-colindex={index + 1}
          aria-label={label}
          aria-selected={note !== undefined}
          aria-keyshortcuts="Space Shift+ArrowLeft Shift+ArrowRight"
          data-cell={`${lane} ${index}`}
          tabIndex={0}
          style={{ left: layout.widthOf(column.start), top: lane * step }}
        />
      </div>
    </div>
  )
  // biome-ignore-end lint/a11y: a table of one cell can't lie over the others
}
