import type { Pitch } from '@quavella/qpitch/Pitch'
import type { Finger, Fingers } from '../connectFingers.ts'

/** How a key was reached: struck, or from another key. */
export interface Touch {
  readonly fromDrag?: boolean
  /** In milliseconds since the epoch. */
  readonly time?: number
}

/** What keys play. */
export interface Notes {
  startNote(pitch: Pitch, touch: Touch): void
  stopNote(pitch: Pitch): void
}

/** A finger between two keys holds the one that it came from. */
export type KeyPlace = Pitch | 'between'

interface Options {
  /** Fingers go on from key to key; else each stays with the one that it struck. */
  readonly slides: boolean
}

/** Which key each finger holds. A key sounds from the first finger on it to the last. */
export class PlayingFingers implements Fingers<KeyPlace> {
  private readonly pitches = new Map<number, Pitch>()
  private readonly notes: Notes
  private readonly slides: boolean

  constructor(notes: Notes, { slides }: Options) {
    this.notes = notes
    this.slides = slides
  }

  /** A finger that comes down beside the keys plays nothing until it comes again. */
  down({ id, time }: Finger, place: KeyPlace): void {
    if (place === 'between') return
    // Drummers take turns on a pad: it sounds anew under a second finger.
    if (!this.slides) for (const [other, pitch] of this.pitches) if (pitch === place) this.up(other)
    this.hold(id, place, { time })
  }

  move({ id, time }: Finger, findPlace: () => KeyPlace | undefined): void {
    const before = this.slides ? this.pitches.get(id) : undefined
    if (!before) return
    const place = findPlace()
    if (place === before || place === 'between') return
    this.up(id)
    if (place) this.hold(id, place, { fromDrag: true, time })
  }

  up(id: number): void {
    const pitch = this.pitches.get(id)
    this.pitches.delete(id)
    if (pitch && !this.isHeld(pitch)) this.notes.stopNote(pitch)
  }

  leave(id: number): void {
    this.up(id)
  }

  leaveAll(): void {
    this.keepOn([])
  }

  /** Lifts all fingers but those on these keys. */
  keepOn(pitches: readonly Pitch[]): void {
    for (const [id, pitch] of this.pitches) if (!pitches.includes(pitch)) this.up(id)
  }

  private hold(id: number, pitch: Pitch, touch: Touch): void {
    const isHeld = this.isHeld(pitch)
    this.pitches.set(id, pitch)
    if (!isHeld) this.notes.startNote(pitch, touch)
  }

  private isHeld(pitch: Pitch): boolean {
    return [...this.pitches.values()].includes(pitch)
  }
}
