/*
 * Draws a StepLayout as a scrolling grid: a key for each lane, columns, notes, the playhead, the
 * cursor for keyboards, and two tools behind the last step. Fingers and the cursor change notes
 * through the same actions, and the changed region comes back as a new layout. The playhead's
 * position stays a stream and is no state here, so its movement alone asks for no render. The
 * corner in view is kept as a pitch and a beat, as pixels mean something else once lanes or steps
 * change.
 */
import type { Pitch } from '@quavella/qpitch/Pitch'
import { type CSSProperties, memo, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import type { Observable } from 'rxjs'
import { t } from '../../../i18n/strings.ts'
import { drumIconNameForPitch } from '../../../song/note_entry/note_scale.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { TamaroIcon } from '../../../ui/themes/TamaroIcon.tsx'
import type { ThemeSet } from '../../../ui/themes/tamaroTokens.ts'
import { KeyButton, moveBetweenKeys } from '../KeyButton.tsx'
import { StepCursor } from './StepCursor.tsx'
import styles from './StepGrid.module.css'
import type { StepLayout } from './StepLayout.ts'
import { type StepActions, useStepFingers } from './useStepFingers.ts'
import { useStepLights } from './useStepLights.ts'

interface Props {
  layout: StepLayout
  isDrums: boolean
  /** Of the notes. */
  themeSet: ThemeSet
  /** The lane that is on top at first. */
  openingPitch: Pitch
  /** Of the playhead, in seconds. */
  positions: Observable<number>
  /**
   * Shared by the fingers and by the cursor, which takes `setLength` from it.
   */
  actions: StepActions
  onExtend: () => void
  onRepeat: () => void
}

/** The notes of a region as steps in lanes. The browser scrolls it, also while the page is busy. */
export function StepGrid({ layout, isDrums, themeSet, openingPitch, positions, ...props }: Props) {
  const { actions, onExtend, onRepeat } = props
  // This one scrolls. The cells within it begin beside the keys, and the places in the layout
  // count from their left edge.
  const grid = useRef<HTMLDivElement>(null)
  const cells = useRef<HTMLDivElement>(null)
  const noteCorner = useCorner(grid, layout, openingPitch)
  useStepFingers(grid, cells, layout, actions)
  useStepLights(cells, layout, positions)

  // Stays the pitch of the first render, though `openingPitch` may change later. If its lane goes
  // away, `laneOf` leads to the next one below.
  const [home] = useState(openingPitch)
  const drumNames = isDrums ? t.contributor.drumNames : undefined

  const { step, region, columns, notes, pitches } = layout
  // The style sheet gets its measures from here, so they agree with the places that the layout
  // computes. The cast is needed as the type knows no custom properties.
  const size = { '--step': `${step}px`, '--lanes': pitches.length } as CSSProperties
  return (
    <div ref={grid} className={styles.grid} style={size} onScroll={noteCorner}>
      <div className={styles.content}>
        <Lanes pitches={pitches} drumNames={drumNames} entry={pitches[layout.laneOf(home)]} />
        <div
          ref={cells}
          className={styles.cells}
          data-testid="sequencer-cells"
          style={{ width: layout.widthOf(region.dataLength) }}
        >
          <div>
            {columns.map(({ start, length, mark }) => (
              <div
                key={start}
                className={styles.column}
                data-mark={mark}
                style={{ left: layout.widthOf(start), width: layout.widthOf(length) }}
              />
            ))}
          </div>
          <div data-theme-set={themeSet}>
            {notes.map(({ note, lane, start }) => (
              <div
                key={note.id}
                className={styles.note}
                data-note={note.id}
                data-testid={`note-${note.id}`}
                style={{ left: layout.widthOf(start), top: lane * step, width: layout.widthOfNote(note) }}
              />
            ))}
          </div>
          <div className={styles.playhead} hidden />
          <StepCursor layout={layout} drumNames={drumNames} home={home} onLength={actions.setLength} />
        </div>
        <div className={styles.tools}>
          <Button size="small" icon="arrowRight" onPress={onExtend}>
            {t.contributor.extend}
          </Button>
          <Button size="small" icon="repeat" onPress={onRepeat}>
            {t.contributor.repeat}
          </Button>
        </div>
      </div>
    </div>
  )
}

interface LanesProps {
  /**
   * From the top, the same objects of which `entry` is one: the keys compare by identity.
   */
  pitches: readonly Pitch[]
  /** Of drums, for screen readers. */
  drumNames: string | undefined
  /** The tab key leads to its lane. */
  entry: Pitch | undefined
}

/** A key for each lane. They stay at the left edge, and between them fingers go through to what lies below. */
const Lanes = memo(({ pitches, drumNames, entry }: LanesProps) => (
  <div
    className={styles.lanes}
    role="toolbar"
    aria-label={drumNames ? t.contributor.drums : t.contributor.keys}
    aria-orientation="vertical"
    onKeyDown={moveBetweenKeys}
  >
    {pitches.map((pitch) => (
      <div key={`${pitch}`} className={styles.lane}>
        <div className={styles.key} data-lane={`${pitch}`}>
          {drumNames ? (
            <TamaroIcon icon={drumIconNameForPitch(pitch) ?? 'instrumentDrums'} width={16} />
          ) : (
            <span aria-hidden>{pitch.pitchClass.name}</span>
          )}
          <KeyButton pitch={pitch} drumNames={drumNames} isEntry={pitch === entry} />
        </div>
      </div>
    ))}
  </div>
))

/**
 * Keeps what is in the upper left corner when lanes or steps change, unless all notes would go out of view. Answers what
 * to do when the grid scrolls.
 */
function useCorner(grid: RefObject<HTMLElement | null>, layout: StepLayout, openingPitch: Pitch) {
  const { pitches, step, cellLength } = layout
  // A ref and not state, since scrolling must not render the grid.
  const corner = useRef({ pitch: openingPitch, beat: 0 })
  // Runs before the browser paints, so that no frame shows new lanes at the old place. Notes are
  // left out of the dependencies on purpose: writing one must not move the grid.
  useLayoutEffect(() => {
    if (!grid.current) return
    const { pitch, beat } = corner.current
    // How many lanes fit, also in part: with a height of 500 and a step of 33 about 15.2, so from
    // lane 3 on those up to 18 count as in view.
    const [top, shown] = [layout.laneOf(pitch), grid.current.clientHeight / step]
    const isAnyInView = layout.notes.some(({ lane }) => lane >= top && lane < top + shown)
    // Without any notes nothing is in view either, so the grid goes to the opening pitch. The beat
    // is kept in both cases.
    grid.current.scrollTo(layout.widthOf(beat), (isAnyInView ? top : layout.laneOf(openingPitch)) * step)
  }, [grid, pitches, step, cellLength])
  return () => {
    const { scrollLeft = 0, scrollTop = 0 } = grid.current ?? {}
    const pitch = pitches[Math.round(scrollTop / step)]
    // With a step of 33 and cells of a quarter beat, 66 pixels to the right are 66 / 33 × 0.25 =
    // beat 0.5. Where no lane lies at that height, the last corner stays.
    if (pitch) corner.current = { pitch, beat: (scrollLeft / step) * cellLength }
  }
}
