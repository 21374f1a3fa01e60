import type { AudioContents } from '../audio/AudioContents.ts'
import type { Clock } from '../time/Clock.ts'

/** A cut note fades within a few milliseconds; a released one goes through its envelope. */
export type NoteEnd = 'release' | 'cut'

/** A playing instrument of one track. Nothing here allocates while it plays: voices exist from the start. */
export interface Instrument {
  /** Called between blocks. An unknown name is no error. */
  setParam(name: string, value: number): void
  /**
   * The key map's text ("" without one) and, by file path, the ids of its audio. Comes again whenever a sample
   * has arrived: notes that sound go on. Only sampled instruments have it.
   */
  setData?(data: string, samples: Readonly<Record<string, number>>): void
  /** Orders what sounding notes play in the next frames. Only sampled instruments order anything. */
  want?(frames: number): void
  /** Orders the first frames of a note that is about to begin. */
  wantNote?(pitch: number, velocity: number, frames: number): void
  /** Orders the beginning of all notes that somebody may play by pressing a key like this. */
  wantKeys?(velocity: number): void
  /**
   * `id` names the note until its end; `pitch` is a real MIDI number, `velocity` goes from 0 to 1. `beat` is the note's
   * place in the song; what somebody plays right now has none.
   */
  startNote(id: number, pitch: number, velocity: number, beat?: number): void
  /** An unknown id is no error. */
  stopNote(id: number, end: NoteEnd): void
  stopAll(end: NoteEnd): void
  /** Adds samples `from` up to `to` of this block. Notes started before the call sound from `from` on. */
  render(left: Float32Array, right: Float32Array, from: number, to: number): void
  /** Forgets all sound at once. */
  reset(): void
  /** No voice sounds, so that the track may sleep. */
  readonly silent: boolean
}

export interface InstrumentType {
  readonly name: string
  /** Every parameter follows by `setParam` before the first note. */
  create(clock: Clock, contents: AudioContents): Instrument
}
