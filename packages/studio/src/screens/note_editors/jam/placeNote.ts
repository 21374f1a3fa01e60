import type { CycleState } from '@quavella/acp/audio/state/CycleState'
import { roundToPrecision } from '@quavella/qutils/numbers'

interface PlayedNote {
  /** Beat of the project at which it began to sound. */
  readonly startBeat: number
  /** In beats. */
  readonly length: number
  /** The finger came from another key: such notes are not moved to the grid. */
  readonly fromDrag: boolean
}

/** Notes begin on a sixteenth. */
const stepsPerBeat = 4

/**
 * Where a note lies on the timeline. While the song goes round in a cycle, it ends with that. One that is struck a little
 * early for the start of the cycle goes there.
 */
export function placeNote({ startBeat, length, fromDrag }: PlayedNote, { enabled, rangeBeats }: CycleState) {
  const { start, end } = rangeBeats
  const beat = fromDrag ? startBeat : roundToPrecision(startBeat, stepsPerBeat)
  // Whoever plays behind the cycle never comes to its end.
  if (!enabled || startBeat >= end) return { beat, length, isEarly: false, crossesCycleEnd: false }
  const isEarly = beat >= end
  const placed = isEarly ? start : beat
  const rest = roundToPrecision(end - placed)
  return { beat: placed, length: Math.min(length, rest), isEarly, crossesCycleEnd: length > rest }
}
