import type { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import type { ITempo } from '@quavella/qtime/ITempo'

/** Seconds by which a player may come too early for the first beat of a take. */
export const anticipation = 0.2

/** A note as a live input gave it. */
export interface PlayedNote {
  readonly pitch: Pitch
  readonly velocity: number
  /** Second of the project. */
  readonly start: number
  /** In seconds; none while the key is held. */
  readonly duration?: number | undefined
}

export interface NoteTake {
  /** Beat of the project. */
  readonly startBeat: number
  /** In beats. */
  readonly length: number
  /** Their beats count from the start of the take. */
  readonly notes: readonly Note[]
}

/** What was played from one second of the project to another. */
export function cutNoteTake(
  played: readonly PlayedNote[],
  start: number,
  stop: number,
  tempo: ITempo,
): NoteTake {
  const kept = played.filter((note) => start - anticipation <= note.start && note.start < stop)
  const downbeat = tempo.beatToPosition(0)
  // A pickup in which nothing was played is left out.
  const isPickupPlayed = kept.some((note) => note.start < downbeat)
  const startBeat = tempo.positionToBeat(isPickupPlayed ? start : Math.max(start, downbeat))
  const length = Math.max(0, tempo.positionToBeat(stop) - startBeat)
  const notes = kept.map(({ pitch, velocity, start: noteStart, duration }) => {
    const beat = Math.max(0, tempo.positionToBeat(noteStart) - startBeat)
    const noteLength = duration === undefined ? length - beat : duration * tempo.beatsPerSecond
    return new Note({ beat, pitch, velocity, length: noteLength })
  })
  return { startBeat, length, notes }
}
