import type { Control, Range } from '../dsp/Control.ts'
import { mix } from '../dsp/sound.ts'
import { Envelope } from '../dsp/waves/Envelope.ts'
import type { Clock } from '../time/Clock.ts'
import { cutSeconds, type Ranges, Voice, VoicedInstrument } from './VoicedInstrument.ts'
import { velocityGain } from './velocityGain.ts'

/**
 * Frames between two looks at controls, filter envelopes and slow waves. They are counted from the first note, so the
 * size of the blocks makes no difference.
 */
export const tickFrames = 16

/** The key at which a filter that follows the keyboard has the frequency that is set. */
const filterKey = 48

/** By how many decibels, which share of the filter's envelope and how many octaves of its frequency soft notes lack. */
export const velocityRanges = {
  velgain: [0, 60, 0],
  velenv: [0, 1, 0],
  velfreq: [0, 12, 0],
} as const satisfies Record<string, Range>

type VelocityName = keyof typeof velocityRanges

/** One note of a synthesizer. */
export abstract class SynthVoice extends Voice {
  readonly envelope: Envelope
  protected pitch = 0
  protected gain = 0
  /** How much of the filter's envelope the note gets. */
  protected envelopeShare = 0
  /** Octaves by which its velocity darkens the note. */
  private darkness = 0

  constructor(sampleRate: number) {
    super()
    this.envelope = new Envelope(sampleRate)
  }

  /** Adds `frames` samples, at most a tick. */
  abstract render(mono: Float32Array, at: number, frames: number): void
  /** Takes over what moves, to arrive there after `frames` samples. */
  abstract steer(frames: number): void

  get idle(): boolean {
    return this.envelope.idle
  }

  begin(pitch: number, gain: number, envelopeShare: number, darkness: number): void {
    this.pitch = pitch
    this.gain = gain
    this.envelopeShare = envelopeShare
    this.darkness = darkness
    this.envelope.start()
    this.steer(0)
  }

  release(): void {
    this.envelope.stop()
  }

  override cut(): void {
    super.cut()
    this.envelope.stop(cutSeconds)
  }

  reset(): void {
    this.envelope.reset()
  }

  /** In hertz; `octaves` are those above 1 Hz that the controls give. */
  protected cutoff(octaves: number, tracking: number): number {
    return Math.exp(Math.LN2 * (octaves + (tracking * (this.pitch - filterKey)) / 12 - this.darkness))
  }
}

/** An instrument that makes its sound itself: many voices in mono, steered together. */
export abstract class Synthesizer<Name extends string, Player extends SynthVoice> extends VoicedInstrument<
  Name | VelocityName,
  Player
> {
  protected readonly clock: Clock
  protected readonly mono = new Float32Array(128)
  private readonly controlList: readonly Control[]
  private moving = false
  private untilTick = 0
  private level = 0
  private levelStep = 0

  constructor(
    clock: Clock,
    ranges: Ranges<Name | VelocityName>,
    polyphony: number,
    create: (index: number) => Player,
  ) {
    super(clock.sampleRate, ranges, polyphony, create)
    this.clock = clock
    this.controlList = Object.values(this.controls)
  }

  override setParam(name: string, value: number): void {
    super.setParam(name, value)
    this.moving = true
  }

  startNote(id: number, pitch: number, velocity: number): void {
    if (this.silent) this.wake()
    const { velgain, velenv, velfreq }: Readonly<Record<VelocityName, Control>> = this.controls
    const softness = 1 - Math.min(Math.max(velocity, 0), 1)
    const gain = velocityGain(velgain.goal, velocity)
    this.claim(id).begin(pitch, gain, 1 - velenv.goal * softness, velfreq.goal * softness)
  }

  render(left: Float32Array, right: Float32Array, from: number, to: number): void {
    if (this.silent) return
    const { mono, voices, reach } = this
    mono.fill(0, 0, to - from)
    for (let at = from; at < to; ) {
      if (this.untilTick === 0) this.tick(at)
      const frames = Math.min(to - at, this.untilTick)
      for (let i = 0; i < reach; i++) {
        const voice = voices[i] as Player
        if (!voice.idle) voice.render(mono, at - from, frames)
      }
      this.scale(at - from, frames)
      this.untilTick -= frames
      at += frames
    }
    this.finish(left, right, from, to - from)
  }

  /** Takes the controls over, whenever one of them has moved. */
  protected abstract adjust(): void

  /** Moves what all voices share on by a tick, and gives their level. `fresh`: nothing sounds yet. */
  protected abstract move(beat: number, fresh: boolean): number

  /** Adds the voices' sum, which is in `mono`, to the output from index `at` on. */
  protected finish(left: Float32Array, right: Float32Array, at: number, frames: number): void {
    mix(this.mono, left, frames, 1, 1, at)
    mix(this.mono, right, frames, 1, 1, at)
  }

  private wake(): void {
    for (const control of this.controlList) control.settle()
    this.moving = false
    this.adjust()
    this.untilTick = 0
    this.level = this.move(this.clock.beat, true)
  }

  private tick(at: number): void {
    if (this.moving) this.moveControls()
    this.untilTick = tickFrames
    const { beat, beatsPerSecond, sampleRate } = this.clock
    this.levelStep = (this.move(beat + (at / sampleRate) * beatsPerSecond, false) - this.level) / tickFrames
    for (let i = 0; i < this.voices.length; i++) {
      const voice = this.voices[i] as Player
      if (!voice.idle) voice.steer(tickFrames)
    }
  }

  private moveControls(): void {
    this.moving = false
    for (let i = 0; i < this.controlList.length; i++)
      if (this.controlList[i]?.advance(tickFrames)) this.moving = true
    this.adjust()
  }

  private scale(at: number, frames: number): void {
    const { mono, levelStep } = this
    let { level } = this
    for (let i = at; i < at + frames; i++) {
      level += levelStep
      mono[i] = (mono[i] as number) * level
    }
    this.level = level
  }
}

/** Semitones by which each voice is a little off, so that chords live. */
export const driftOf = (voice: number): number => 0.03 * (((voice * 0.618 + 0.5) % 1) - 0.5)
