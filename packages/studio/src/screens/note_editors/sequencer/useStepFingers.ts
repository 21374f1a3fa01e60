/*
 * Finds out what lies under a finger or the focus, and turns it into a pitch to sound and, on
 * cells and notes, a tap or drag that edits. StepFingers decides when these run; the layout
 * translates between pixels and notes. The listeners are connected once per grid, while the place
 * is worked out anew for an event.
 */
import { Pitch } from '@quavella/qpitch/Pitch'
import type { Note } from '@quavella/qproject/content/Note'
import { type RefObject, useEffect, useEffectEvent } from 'react'
import { selectionClick } from '../../../ui/gestures/haptics.ts'
import { connectFingers } from '../connectFingers.ts'
import { type StartSound, StepFingers, type StepPlace } from './StepFingers.ts'
import type { StepLayout } from './StepLayout.ts'

/** What fingers on the step sequencer do. */
export interface StepActions {
  readonly startSound: StartSound
  readonly addNote: (note: Note) => void
  readonly removeNote: (note: Note) => void
  /** Shows a length, in beats, that the finger may still change. */
  readonly previewLength: (note: Note, length: number) => void
  readonly setLength: (note: Note, length: number) => void
}

/** Lets fingers play the lanes of a grid, and write on its cells. */
export function useStepFingers(
  grid: RefObject<HTMLElement | null>,
  cells: RefObject<HTMLElement | null>,
  layout: StepLayout,
  actions: StepActions,
): void {
  // An effect event reads the latest layout and actions, so the effect below need not reconnect,
  // and lose a finger that is down, when a note changes.
  const placeOf = useEffectEvent((event: MouseEvent | KeyboardEvent): StepPlace | undefined => {
    const target = event.target as HTMLElement
    const lane = target.closest<HTMLElement>('[data-lane]')?.dataset.lane
    if (lane !== undefined) return { pitch: Pitch.getByName(lane) }
    const { cell } = target.dataset
    if (cell !== undefined) return placeOfCell(cell, layout, actions)
    // The rest needs a pointer: a key event has no coordinates to look up a cell by.
    if (event instanceof KeyboardEvent) return undefined
    const shown = layout.notes.find(({ note }) => target.dataset.note === String(note.id))
    if (shown) return placeOfNote(shown.note, target, layout, actions)
    if (!cells.current?.contains(target)) return undefined
    const { left, top } = cells.current.getBoundingClientRect()
    const note = layout.noteAt(event.clientX - left, event.clientY - top)
    return note && { pitch: note.pitch, tap: () => actions.addNote(note) }
  })
  const startSound = useEffectEvent(actions.startSound)
  useEffect(() => {
    const fingers = new StepFingers((pitch) => startSound(pitch))
    return connectFingers(grid.current as HTMLElement, fingers, (event) => placeOf(event))
  }, [grid])
}

/** The cell that has the focus, by its lane and column. */
function placeOfCell(cell: string, layout: StepLayout, actions: StepActions): StepPlace | undefined {
  const [lane = 0, column = 0] = cell.split(' ').map(Number)
  // A cell toggles: the note written there is removed, and an empty cell gets a new one.
  const written = layout.noteIn(lane, column)
  if (written) return { pitch: written.pitch, tap: () => actions.removeNote(written) }
  const note = layout.noteFor(lane, column)
  return note && { pitch: note.pitch, tap: () => actions.addNote(note) }
}

function placeOfNote(note: Note, element: HTMLElement, layout: StepLayout, actions: StepActions): StepPlace {
  const { left } = element.getBoundingClientRect()
  // Holds the length last previewed, while the note keeps the one it had when touched; setLength
  // compares the two.
  let { length } = note
  return {
    pitch: note.pitch,
    tap: () => actions.removeNote(note),
    drag(x) {
      const dragged = layout.lengthOf(x - left)
      // Moves within the same step change nothing, so they cause neither a click nor another edit.
      if (dragged === length) return
      length = dragged
      selectionClick()
      actions.previewLength(note, length)
    },
    endDrag: () => actions.setLength(note, length),
  }
}
