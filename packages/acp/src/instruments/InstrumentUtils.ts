import { SoftwareInstrumentParamPath } from '@quavella/qparam/ParamPath'
import type { Pitch } from '@quavella/qpitch/Pitch'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Track } from '@quavella/qproject/tracks/Track'

/** A key and how hard it is struck, from 0 to 1. */
export interface Tone {
  readonly pitch: Pitch
  readonly velocity: number
}

const { key } = new SoftwareInstrumentParamPath('octavetranspose')

/** By how many octaves a track's instrument plays above its notes. */
export const getTrackOctaveOffset = ({ softwareInstrumentState }: Track): number =>
  Math.round(softwareInstrumentState?.paramStates.get(key)?.value ?? 0)

/** What an instrument has to play for these regions. Notes that are not here yet are left out. */
export const getTransposedNotes = (regions: readonly NoteRegion[], octaveOffset: number): Tone[] =>
  regions.flatMap(({ noteData: { notes } }) =>
    notes.map(({ pitch, velocity }) => ({ pitch: pitch.transposeClamped(12 * octaveOffset), velocity })),
  )
