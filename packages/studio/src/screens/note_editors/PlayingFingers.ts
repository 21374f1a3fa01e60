import type { Pitch } from '@quavella/qpitch/Pitch'

export interface NoteHandlers {
  readonly onNoteOn: (pitch: Pitch, options?: { fromDrag: boolean }) => void
  readonly onNoteOff: (pitch: Pitch) => void
}

/** Where a finger is: on a key, between two of them, or beside them all. */
export type FingerPlace = Pitch | 'between' | 'outside'

const pitchOf = (place: FingerPlace): Pitch | undefined => (typeof place === 'string' ? undefined : place)

/** Which key each finger holds. A key sounds from the first finger on it to the last. */
export class PlayingFingers {
  private readonly pitches = new Map<number, Pitch>()
  private readonly handlers: NoteHandlers

  constructor(handlers: NoteHandlers) {
    this.handlers = handlers
  }

  /** A finger that comes down beside the keys plays nothing until it comes again. */
  down(finger: number, place: FingerPlace): void {
    const pitch = pitchOf(place)
    if (!pitch) return
    const isHeld = this.isHeld(pitch)
    this.pitches.set(finger, pitch)
    if (!isHeld) this.handlers.onNoteOn(pitch)
  }

  /** As `down`, but the key sounds anew under a second finger: drummers take turns on a pad. */
  strike(finger: number, place: FingerPlace): void {
    const pitch = pitchOf(place)
    for (const [other, held] of this.pitches) if (held === pitch) this.up(other)
    this.down(finger, place)
  }

  slide(finger: number, place: FingerPlace): void {
    const before = this.pitches.get(finger)
    if (!before || place === before || place === 'between') return
    this.up(finger)
    const pitch = pitchOf(place)
    if (!pitch) return
    const isHeld = this.isHeld(pitch)
    this.pitches.set(finger, pitch)
    if (!isHeld) this.handlers.onNoteOn(pitch, { fromDrag: true })
  }

  up(finger: number): void {
    const pitch = this.pitches.get(finger)
    this.pitches.delete(finger)
    if (pitch && !this.isHeld(pitch)) this.handlers.onNoteOff(pitch)
  }

  /** Lifts all fingers but those on these keys. */
  keepOn(pitches: readonly Pitch[]): void {
    for (const [finger, pitch] of this.pitches) if (!pitches.includes(pitch)) this.up(finger)
  }

  private isHeld(pitch: Pitch): boolean {
    return [...this.pitches.values()].includes(pitch)
  }
}
