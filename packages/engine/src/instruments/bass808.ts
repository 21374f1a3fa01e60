import type { AudioContent } from '../audio/AudioContent.ts'
import type { AudioContents } from '../audio/AudioContents.ts'
import type { Clock } from '../time/Clock.ts'
import type { NoteEnd } from './Instrument.ts'
import type { Sample } from './KeyMap.ts'
import { SampledInstrument, sampledRanges } from './SampledInstrument.ts'
import type { SampleVoice } from './SampleVoice.ts'
import type { ControlledInstrumentType } from './VoicedInstrument.ts'

const ranges = {
  ...sampledRanges,
  ampattack: [0, 2, 0],
  amprelease: [0, 4, 0.03],
  portamentotimebeats: [0.015625, 4, 0.25],
  /** A note that begins while another is held only bends the sound to its pitch. */
  disableretrigger: [0, 1, 0],
  /** The same for recordings that loop, since they need no new beginning. */
  legatoforlooping: [0, 1, 1],
} as const

type Name = keyof typeof ranges

const mostHeld = 32

/** A long recorded bass with one voice, which glides between notes that overlap. */
class Bass808 extends SampledInstrument<Name> {
  private readonly clock: Clock
  /** Ids and pitches of the held notes in the order of their starts. */
  private readonly ids = new Float64Array(mostHeld)
  private readonly pitches = new Float64Array(mostHeld)
  private held = 0

  constructor(clock: Clock, contents: AudioContents) {
    // One note may need several recordings.
    super(clock, contents, ranges, 4)
    this.clock = clock
  }

  startNote(id: number, pitch: number, velocity: number): void {
    const goal = this.transpose(pitch)
    const before = this.soundingVoice()
    const overlaps = this.held > 0 && before !== undefined
    if (this.held === mostHeld) this.forget(0)
    this.ids[this.held] = id
    this.pitches[this.held++] = goal
    const { disableretrigger, legatoforlooping } = this.controls
    if (!overlaps || !(disableretrigger.on || (legatoforlooping.on && before.looping))) {
      const start = overlaps ? before.pitch : goal
      super.stopAll('cut')
      this.startVoices(id, goal, velocity)
      for (const voice of this.voices) if (voice.note !== undefined) voice.glideTo(start, 0)
    }
    if (overlaps) this.glide()
  }

  /** The sound goes back to the latest note that is still held. */
  override stopNote(id: number, end: NoteEnd): void {
    const index = this.ids.lastIndexOf(id, this.held - 1)
    if (this.held === 0 || index < 0) return
    this.forget(index)
    if (this.held === 0) super.stopAll(end)
    else if (index === this.held) this.glide()
  }

  override stopAll(end: NoteEnd): void {
    this.held = 0
    super.stopAll(end)
  }

  override reset(): void {
    this.held = 0
    super.reset()
  }

  protected shape({ envelope }: SampleVoice): void {
    const { ampattack, amprelease } = this.controls
    const { attack, decay, sustain, release } = this.keyMap.envelope
    envelope.shape(attack + ampattack.goal, decay, sustain, release + amprelease.goal)
  }

  protected play(
    voice: SampleVoice,
    sample: Sample,
    content: AudioContent,
    pitch: number,
    _velocity: number,
    gain: number,
  ): void {
    voice.play(sample, content, pitch, gain)
  }

  private glide(): void {
    const seconds = this.controls.portamentotimebeats.goal / this.clock.beatsPerSecond
    const goal = this.pitches[this.held - 1] as number
    for (const voice of this.voices) if (voice.note !== undefined) voice.glideTo(goal, seconds)
  }

  private soundingVoice(): SampleVoice | undefined {
    return this.voices.find(isHeld)
  }

  private forget(index: number): void {
    this.ids.copyWithin(index, index + 1, this.held)
    this.pitches.copyWithin(index, index + 1, this.held)
    this.held--
  }
}

const isHeld = (voice: SampleVoice) => !voice.idle && voice.note !== undefined

export const bass808: ControlledInstrumentType = {
  name: 'bass808',
  ranges,
  create: (clock, contents) => new Bass808(clock, contents),
}
