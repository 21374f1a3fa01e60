import { LadderFilter } from '../dsp/filters/LadderFilter.ts'
import { Noise } from '../dsp/Noise.ts'
import { pitchToFrequency } from '../dsp/pitch/pitchToFrequency.ts'
import { Overdrive } from '../dsp/valves/Overdrive.ts'
import { Envelope } from '../dsp/waves/Envelope.ts'
import { Oscillator } from '../dsp/waves/Oscillator.ts'
import { saw, square } from '../dsp/waves/waveforms.ts'
import { Lfo } from './Lfo.ts'
import { driftOf, SynthVoice, tickFrames } from './Synthesizer.ts'

/** What all voices have in common at a tick. */
export class Synth84Sound {
  /** Semitones that the pitch wheel adds. */
  bend = 0
  /** Each note glides from the one before it. */
  lastPitch = Number.NaN
  glideSeconds = 0
  /** Seconds until the slow wave has its full strength. */
  lfoDelay = 0
  /** Serves all voices, unless each has its own that begins with its note. */
  readonly lfo: Lfo
  ownLfo = true
  /** Semitones and octaves at the slow wave's top. */
  vibrato = 0
  filterSwing = 0
  /** How far the pulse is from a square, and the share of that which the slow wave moves. */
  pulseWidth = 0
  pulseSwing = 0
  saw = 0
  pulse = 0
  sub = 0
  noise = 0
  /** Octaves above 1 Hz. */
  cutoff = 0
  filterTracking = 0
  /** By how much the envelope closes the filter at 0, and at 1. */
  closedBefore = 0
  closedAfter = 0
  feedback = 0
  /** Gain into the amplifier's limits, the gain that makes up for it, and the share of the sound that takes this way. */
  drive = 1
  makeup = 1
  driven = 0
  /** 0: the amplifier follows the envelope, 1: it is open while the note is held. */
  gate = 0

  constructor(sampleRate: number) {
    this.lfo = new Lfo(tickFrames / sampleRate, 0)
  }
}

const samples = new Float32Array(tickFrames)
const gateSeconds = 0.004
const highestLowPitch = 80

/** A saw, a pulse, a square an octave below and noise through one filter, with one envelope. */
export class Synth84Voice extends SynthVoice {
  private readonly sound: Synth84Sound
  private readonly tickSeconds: number
  private readonly gate: Envelope
  private readonly saw: Oscillator
  private readonly pulse: Oscillator
  private readonly sub: Oscillator
  private readonly noise: Noise
  private readonly filter: LadderFilter
  private readonly overdrive = new Overdrive()
  private readonly lfo: Lfo
  private readonly drift: number
  private seconds = 0
  /** Semitones that the glide still has to go. */
  private distance = 0
  private glideStep = 0
  private heardPitch = Number.NaN
  private width = 0.5
  private widthStep = 0

  constructor(sampleRate: number, sound: Synth84Sound, index: number) {
    super(sampleRate)
    this.sound = sound
    this.tickSeconds = tickFrames / sampleRate
    this.gate = new Envelope(sampleRate)
    this.gate.shape(gateSeconds, 0, 1, gateSeconds)
    this.saw = new Oscillator(sampleRate, saw)
    this.pulse = new Oscillator(sampleRate, saw)
    this.sub = new Oscillator(sampleRate, square)
    this.noise = new Noise(index)
    this.filter = new LadderFilter(sampleRate)
    this.lfo = new Lfo(this.tickSeconds, index)
    this.drift = driftOf(index)
  }

  override get idle(): boolean {
    return this.gate.idle && (this.envelope.idle || this.sound.gate === 1)
  }

  override begin(pitch: number, gain: number, envelopeShare: number, darkness: number): void {
    const { sound } = this
    const glides = sound.glideSeconds > 0 && !Number.isNaN(sound.lastPitch)
    this.distance = glides ? pitch - sound.lastPitch : 0
    this.glideStep = glides ? (this.distance * this.tickSeconds) / sound.glideSeconds : 0
    sound.lastPitch = pitch
    this.seconds = 0
    this.lfo.restart()
    this.saw.phase = 0
    this.pulse.phase = 0
    this.sub.phase = 0
    this.overdrive.high = pitch > highestLowPitch
    this.gate.start()
    super.begin(pitch, gain, envelopeShare, darkness)
  }

  steer(frames: number): void {
    const { sound } = this
    const slow = this.moveLfo()
    if (frames > 0)
      this.distance = Math.abs(this.distance) > Math.abs(this.glideStep) ? this.distance - this.glideStep : 0
    const pitch = this.pitch - this.distance + this.drift + sound.bend + slow * sound.vibrato
    if (pitch !== this.heardPitch) this.tune(pitch)
    const share = 1 - sound.pulseSwing + (sound.pulseSwing * (1 + slow)) / 2
    const width = 0.5 + 0.45 * sound.pulseWidth * share
    if (frames === 0) this.width = width
    this.widthStep = frames === 0 ? 0 : (width - this.width) / frames
    this.filter.feedback = sound.feedback
    const { overdrive } = this
    overdrive.drive = sound.drive
    overdrive.bent = sound.makeup * sound.driven
    overdrive.plain = 1 - sound.driven
    const opened = this.envelope.value * this.envelopeShare
    const closed = sound.closedBefore * (1 - opened) + sound.closedAfter * opened
    this.filter.sweepTo(
      this.cutoff(sound.cutoff + slow * sound.filterSwing - closed, sound.filterTracking),
      frames,
    )
  }

  render(mono: Float32Array, at: number, frames: number): void {
    const { envelope, gate, gain } = this
    const { driven, gate: gated } = this.sound
    this.fill(frames)
    this.filter.process(samples, frames)
    if (driven > 0) this.overdrive.process(samples, frames)
    for (let i = 0, j = at; i < frames; i++, j++) {
      const follows = envelope.next()
      const level = follows + (gate.next() - follows) * gated
      mono[j] = (mono[j] as number) + (samples[i] as number) * gain * level
    }
    if (this.idle) this.reset()
  }

  override release(): void {
    super.release()
    this.gate.stop()
  }

  override cut(): void {
    super.cut()
    this.gate.stop()
  }

  override reset(): void {
    super.reset()
    this.gate.reset()
    this.filter.reset()
    this.overdrive.reset()
  }

  private moveLfo(): number {
    const { lfo: common, ownLfo, lfoDelay } = this.sound
    const lfo = ownLfo ? this.lfo : common
    if (ownLfo) {
      lfo.rate = common.rate
      lfo.shape = common.shape
      lfo.advance()
    }
    this.seconds += this.tickSeconds
    return this.seconds < lfoDelay ? lfo.value * (this.seconds / lfoDelay) ** 2 : lfo.value
  }

  private tune(pitch: number): void {
    this.heardPitch = pitch
    const frequency = pitchToFrequency(pitch)
    this.saw.tune(frequency)
    this.pulse.tune(frequency)
    this.sub.tune(frequency / 2)
  }

  private fill(frames: number): void {
    const { saw, pulse, sub, noise, widthStep } = this
    const { saw: sawLevel, pulse: pulseLevel, sub: subLevel, noise: noiseLevel } = this.sound
    let { width } = this
    for (let i = 0; i < frames; i++) {
      width += widthStep
      let sum = 0
      if (sawLevel > 0) sum += sawLevel * saw.next()
      if (pulseLevel > 0) sum += pulseLevel * pulse.nextPulse(width)
      if (subLevel > 0) sum += subLevel * sub.next()
      if (noiseLevel > 0) sum += noiseLevel * noise.next()
      samples[i] = sum
    }
    this.width = width
  }
}
