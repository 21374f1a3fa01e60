/*
 * Holds one note as a value that can be ordered among others and converted to and from a
 * comma-separated text. Reading a text ends in the constructor, which fills in a missing id or
 * length. The text written has no id, so a note read back from it gets a fresh one.
 */
import { Pitch } from '@quavella/qpitch/Pitch'
import { valueData } from '@quavella/qutils/data'
import { formatReal, parseInteger, parseNumber } from '@quavella/qutils/numbers'

const minLength = 1 / 64
let lastId = 0

/** Ids of notes, stored or played live, are unique while the app runs. */
export const nextNoteId = (): number => ++lastId

interface Values {
  /** From the start of the note data. */
  beat: number
  pitch: Pitch
  /** From 0 to 1. */
  velocity: number
}

export class Note extends valueData<{ id: number; length: number } & Values>() {
  constructor(fields: { id?: number; length?: number } & Values) {
    const { id = nextNoteId(), length = 0.25, ...values } = fields
    // `|| 0` turns NaN into 0, since Math.max would pass NaN on; a length of 0 then becomes 1/64.
    super({ ...values, id, length: Math.max(length || 0, minLength) })
  }

  static fromJson(text: string): Note {
    const [beat, pitch, velocity, length, id] = text.split(',')
    if (beat === undefined || pitch === undefined || velocity === undefined || length === undefined) {
      throw new SyntaxError('Old app version, please reload')
    }
    return new Note({
      beat: parseNumber(beat),
      pitch: Pitch.getByName(pitch),
      velocity: parseNumber(velocity),
      length: parseNumber(length),
      ...(id !== undefined && { id: parseInteger(id) }),
    })
  }

  toJson(): string {
    const { beat, pitch, velocity, length } = this
    return [formatReal(beat), pitch, velocity.toFixed(3), length.toFixed(6)].join(',')
  }

  compareTo(other: Note): number {
    return (
      this.beat - other.beat || this.pitch.midiPitch - other.pitch.midiPitch || this.length - other.length
    )
  }
}
