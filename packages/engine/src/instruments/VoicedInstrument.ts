import { Control, type Range } from '../dsp/Control.ts'
import type { Instrument, InstrumentType, NoteEnd } from './Instrument.ts'

export type Ranges<Name extends string> = Readonly<Record<Name, Range>>

export interface ControlledInstrumentType extends InstrumentType {
  /** @public For tests that compare them with what projects know. */
  readonly ranges: Ranges<string>
}

/** One sound of an instrument. Notes may need several. */
export abstract class Voice {
  /** The note that holds it; none once that has ended. */
  note: number | undefined
  /** Counts the starts: older voices have lower numbers. */
  start = 0
  /** It makes room for others and is gone within milliseconds. */
  leaving = false
  abstract readonly idle: boolean
  abstract release(): void
  /** Fades within a few milliseconds. */
  cut(): void {
    this.note = undefined
    this.leaving = true
  }
  abstract reset(): void
}

/** Seconds in which a voice that is cut fades. */
export const cutSeconds = 0.006

/** An instrument with controls and a fixed number of voices, the oldest of which gives way to a new one. */
export abstract class VoicedInstrument<Name extends string, Player extends Voice> implements Instrument {
  protected readonly controls: Readonly<Record<Name, Control>>
  protected readonly voices: readonly Player[]
  private readonly polyphony: number
  private starts = 0
  private highest = 0

  /** Twice as many voices exist as sound at a time: those that give way need theirs until they have faded. */
  constructor(
    sampleRate: number,
    ranges: Ranges<Name>,
    polyphony: number,
    create: (index: number) => Player,
  ) {
    this.controls = Object.fromEntries(
      Object.entries<Range>(ranges).map(([name, range]) => [name, new Control(sampleRate, range)]),
    ) as Record<Name, Control>
    this.polyphony = polyphony
    this.voices = Array.from({ length: 2 * polyphony }, (_, index) => create(index))
  }

  abstract startNote(id: number, pitch: number, velocity: number, beat?: number): void
  abstract render(left: Float32Array, right: Float32Array, from: number, to: number): void

  /** Gives a voice the times and levels of the envelope that is set. */
  protected abstract shape(voice: Player): void

  setParam(name: string, value: number): void {
    if (!Object.hasOwn(this.controls, name)) return
    this.controls[name as Name].set(value)
    for (const voice of this.voices) if (!voice.idle) this.shape(voice)
  }

  stopNote(id: number, end: NoteEnd): void {
    for (const voice of this.voices) if (voice.note === id) stop(voice, end)
  }

  stopAll(end: NoteEnd): void {
    for (const voice of this.voices) if (end === 'cut' || voice.note !== undefined) stop(voice, end)
  }

  reset(): void {
    for (const voice of this.voices) {
      voice.note = undefined
      voice.reset()
    }
  }

  get silent(): boolean {
    return this.reach === 0
  }

  /**
   * Voices from this index on are idle: most instruments sound with a few of the first ones. Not to be asked between
   * `claim` and the start of that voice.
   */
  protected get reach(): number {
    while (this.highest > 0 && this.voices[this.highest - 1]?.idle) this.highest--
    return this.highest
  }

  /** A voice that is free to play this note. */
  protected claim(note: number): Player {
    let free: Player | undefined
    let faded: Player | undefined
    let oldest: Player | undefined
    let sounding = 0
    for (const voice of this.voices) {
      if (voice.idle) free ??= voice
      else if (voice.leaving) {
        if (!faded || voice.start < faded.start) faded = voice
      } else {
        sounding++
        if (!oldest || comesBefore(voice, oldest)) oldest = voice
      }
    }
    if (sounding >= this.polyphony) oldest?.cut()
    const voice = (free ?? faded) as Player
    this.highest = Math.max(this.highest, this.voices.indexOf(voice) + 1)
    voice.reset()
    voice.note = note
    voice.start = ++this.starts
    voice.leaving = false
    this.shape(voice)
    return voice
  }
}

function stop(voice: Voice, end: NoteEnd): void {
  if (voice.idle) return
  voice.note = undefined
  if (end === 'cut') voice.cut()
  else voice.release()
}

/** Ended notes give way before those that are held. */
function comesBefore(a: Voice, b: Voice): boolean {
  const aEnded = a.note === undefined
  return aEnded === (b.note === undefined) ? a.start < b.start : aEnded
}
