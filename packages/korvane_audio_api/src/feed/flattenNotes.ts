/*
 * Packs notes into one array, four numbers each, so note i starts at 4 * i.
 */
import type { Note } from '@quavella/qproject/content/Note'

export const flattenNotes = (notes: readonly Note[]): Float64Array =>
  Float64Array.from(
    notes.flatMap(({ beat, length, pitch, velocity }) => [beat, length, pitch.midiPitch, velocity]),
  )
