import type { NoteScale } from '../../song/note_entry/note_scale.ts'

/** Those that one can choose, from the fewest pitches to the most. */
export const scales: readonly NoteScale[] = ['pentatonic', 'diatonic', 'chromatic']
