import { decibelsToGain } from '../dsp/decibels.ts'
import { StereoVibrato } from '../dsp/delays/StereoVibrato.ts'
import { SmoothedValue } from '../dsp/SmoothedValue.ts'
import { freshStock } from '../dsp/Stock.ts'
import { copy, mix } from '../dsp/sound.ts'
import { withoutDenormals } from '../dsp/withoutDenormals.ts'
import type { Clock } from '../time/Clock.ts'
import { type LfoShape, slowSaw, slowSine, slowTriangle } from './Lfo.ts'
import { Synth84Sound, Synth84Voice } from './Synth84Voice.ts'
import { Synthesizer, velocityRanges } from './Synthesizer.ts'
import type { ControlledInstrumentType } from './VoicedInstrument.ts'

const ranges = {
  ...velocityRanges,
  'lfo-rate': [0.3, 20, 0.3],
  'lfo-delay-time': [0, 2, 0],
  /** The slow wave begins anew with each note. */
  'lfo-sync-enabled': [0, 1, 1],
  'lfo-type': [0, 2, 2],
  'pitch-mod-lfo-level': [0, 1, 0],
  'pwm-level': [0, 1, 0],
  /** 0: the width is fixed, 1: the slow wave moves it. */
  'pwm-mode': [0, 1, 0],
  'pulse-enabled': [0, 1, 0],
  'saw-enabled': [0, 1, 1],
  'sub-osc-enabled': [0, 1, 0],
  'sub-osc-level': [0, 1, 1],
  'noise-level': [0, 1, 0],
  'hpf-cutoff': [20, 800, 20],
  'freq-cutoff': [20, 24_000, 24_000],
  /** Decibels by which the filter's own frequency stands out. */
  resonance: [-3.01, 35, -3.01],
  /** 0: the envelope opens the filter, 1: it closes it. */
  'filter-mode': [0, 1, 0],
  /** Octaves below the filter's frequency from which the envelope comes. */
  'env-level': [0, 6, 6],
  'filter-lfo-level': [0, 1, 0],
  filterkbt: [0, 1, 1],
  /** Decibels by which the amplifier is overdriven. */
  'amplifier-level': [0, 60, 0],
  /** 0: the amplifier follows the envelope, 1: it is open while a note is held. */
  'amplifier-mode': [0, 1, 0],
  attack: [0.001, 3, 0.001],
  decay: [0.002, 12, 0.002],
  sustain: [0, 1, 1],
  release: [0.002, 6, 0.002],
  'chorus-1-enabled': [0, 1, 0],
  'chorus-2-enabled': [0, 1, 0],
  'glide-enabled': [0, 1, 0],
  /** Beats. */
  'glide-rate': [0.015625, 4, 0.25],
  pitchwheel: [0, 16_384, 8192],
  gain: [-60, 6, 0],
} as const

type Name = keyof typeof ranges

const lfoShapes: readonly LfoShape[] = [slowSine, slowSaw, slowTriangle]

/** How far a full slow wave bends the pitch, in semitones, and the filter, in octaves. */
const vibratoReach = 12
const filterReach = 3
const wheelReach = 2
/** Leaves room for chords. */
const voiceGain = 0.17
/** The level at which an overdriven sound is as loud as a clean one. */
const usualLevel = 0.5

/** Swings a second, and the seconds by which they move the delay. */
interface ChorusKind {
  readonly rate: number
  readonly depth: number
}
const slowChorus: ChorusKind = { rate: 0.5, depth: 0.0017 }
const deepChorus: ChorusKind = { rate: 0.85, depth: 0.002 }
/** Both switches together. */
const shimmer: ChorusKind = { rate: 6, depth: 0.0003 }
const chorusDistance = 0.002
/** With it, sound and chorus together are as loud as the sound alone. */
const chorusLevel = 0.65
/** Seconds until the chorus has nothing left to say. */
const chorusTail = 0.01

/** A classic polyphonic synthesizer with a chorus. */
class Synth84 extends Synthesizer<Name, Synth84Voice> {
  private readonly sound: Synth84Sound
  private readonly chorus: StereoVibrato
  private readonly chorusDepth: SmoothedValue
  private readonly wetLeft = new Float32Array(128)
  private readonly wetRight = new Float32Array(128)
  private gain = 0
  /** The share of the chorus, and the one at the end of the latest block. */
  private wet = 0
  private formerWet = 0
  private tail = 0
  private low = 0
  private lowShare = 0

  constructor(clock: Clock, sound = new Synth84Sound(clock.sampleRate)) {
    super(clock, ranges, 12, (index) => new Synth84Voice(clock.sampleRate, sound, index))
    this.sound = sound
    this.chorus = new StereoVibrato(freshStock, clock.sampleRate, chorusTail, 0.5)
    this.chorusDepth = new SmoothedValue(clock.sampleRate, 0, 0.3)
  }

  override get silent(): boolean {
    return this.tail === 0 && super.silent
  }

  override reset(): void {
    super.reset()
    this.chorus.reset()
    this.tail = 0
    this.low = 0
    this.sound.lastPitch = Number.NaN
  }

  protected shape({ envelope }: Synth84Voice): void {
    const { attack, decay, sustain, release } = this.controls
    envelope.shape(attack.goal, decay.goal, sustain.goal, release.goal)
  }

  protected adjust(): void {
    const { controls: c, sound } = this
    sound.bend = (wheelReach * (c.pitchwheel.value - 8192)) / 8192
    sound.lfo.shape = lfoShapes[c['lfo-type'].choice] as LfoShape
    sound.lfo.rate = c['lfo-rate'].value
    sound.lfoDelay = c['lfo-delay-time'].goal
    sound.ownLfo = c['lfo-sync-enabled'].on
    sound.vibrato = vibratoReach * c['pitch-mod-lfo-level'].value
    sound.filterSwing = filterReach * c['filter-lfo-level'].value
    sound.pulseWidth = c['pwm-level'].value
    sound.pulseSwing = c['pwm-mode'].value
    sound.saw = c['saw-enabled'].value
    sound.pulse = c['pulse-enabled'].value
    sound.sub = c['sub-osc-enabled'].value * c['sub-osc-level'].value
    sound.noise = c['noise-level'].value
    this.adjustFilters()
    this.adjustAmplifier()
  }

  protected move(_beat: number, fresh: boolean): number {
    const { sound, controls } = this
    if (fresh) {
      this.chorusDepth.jumpTo(this.chorusKind.depth)
      this.formerWet = this.wet
    }
    sound.glideSeconds = controls['glide-enabled'].on
      ? controls['glide-rate'].goal / this.clock.beatsPerSecond
      : 0
    sound.lfo.advance()
    return this.gain
  }

  protected override finish(left: Float32Array, right: Float32Array, at: number, frames: number): void {
    this.highpass(frames)
    if (this.wet > 0 || this.formerWet > 0) this.addChorus(left, right, at, frames)
    else {
      this.tail = 0
      super.finish(left, right, at, frames)
    }
  }

  private addChorus(left: Float32Array, right: Float32Array, at: number, frames: number): void {
    const { mono, wetLeft, wetRight, chorusDepth } = this
    this.tail = super.silent ? Math.max(0, this.tail - frames) : chorusTail * this.clock.sampleRate
    copy(mono, wetLeft, frames)
    copy(mono, wetRight, frames)
    const { rate, depth } = this.chorusKind
    chorusDepth.glideTo(depth)
    const reach = chorusDepth.skip(frames)
    this.chorus.tune(rate, chorusDistance + reach, reach)
    this.chorus.process(wetLeft, wetRight, frames)
    const { formerWet, wet } = this
    this.formerWet = wet
    const away = 1 - chorusLevel
    mix(mono, left, frames, 1 - away * formerWet, 1 - away * wet, at)
    mix(mono, right, frames, 1 - away * formerWet, 1 - away * wet, at)
    mix(wetLeft, left, frames, chorusLevel * formerWet, chorusLevel * wet, at)
    mix(wetRight, right, frames, chorusLevel * formerWet, chorusLevel * wet, at)
  }

  private get chorusKind(): ChorusKind {
    const { 'chorus-1-enabled': first, 'chorus-2-enabled': second } = this.controls
    return first.on && second.on ? shimmer : second.on ? deepChorus : slowChorus
  }

  private adjustFilters(): void {
    const { controls: c, sound } = this
    const mode = c['filter-mode'].value
    sound.cutoff = Math.log2(c['freq-cutoff'].value)
    sound.filterTracking = c.filterkbt.value
    sound.closedBefore = c['env-level'].value * (1 - mode)
    sound.closedAfter = c['env-level'].value * mode
    sound.feedback = 4 * (1 - decibelsToGain(-3.01 - c.resonance.value))
    this.lowShare = 1 - Math.exp((-2 * Math.PI * c['hpf-cutoff'].value) / this.clock.sampleRate)
  }

  private adjustAmplifier(): void {
    const { controls: c, sound } = this
    const decibels = c['amplifier-level'].value
    sound.drive = decibelsToGain(decibels)
    sound.makeup = Math.sqrt(1 + (sound.drive * usualLevel) ** 2) / sound.drive
    sound.driven = Math.min(decibels * 2, 1)
    sound.gate = c['amplifier-mode'].value
    this.gain = voiceGain * decibelsToGain(c.gain.value)
    this.wet = Math.max(c['chorus-1-enabled'].value, c['chorus-2-enabled'].value)
  }

  private highpass(frames: number): void {
    const { mono, lowShare } = this
    let { low } = this
    for (let i = 0; i < frames; i++) {
      const sample = mono[i] as number
      low += (sample - low) * lowShare
      mono[i] = sample - low
    }
    this.low = withoutDenormals(low)
  }
}

export const synth84: ControlledInstrumentType = {
  name: 'synth84',
  ranges,
  create: (clock) => new Synth84(clock),
}
