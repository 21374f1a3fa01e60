import { MultimodeFilter } from '../dsp/filters/MultimodeFilter.ts'
import { Noise } from '../dsp/Noise.ts'
import { pitchToFrequency } from '../dsp/pitch/pitchToFrequency.ts'
import { Envelope } from '../dsp/waves/Envelope.ts'
import { Oscillator } from '../dsp/waves/Oscillator.ts'
import { saw, sine, square, triangle, type Waveform } from '../dsp/waves/waveforms.ts'
import { driftOf, SynthVoice, tickFrames } from './Synthesizer.ts'

/** What all voices have in common at a tick. */
export class Synth78Sound {
  readonly tone1 = new Synth78Tone()
  readonly tone2 = new Synth78Tone()
  filterType = 0
  /** Octaves above 1 Hz. */
  cutoff = 0
  filterTracking = 0
  envelopeOctaves = 0
  /** 1 / Q. */
  damping = 1
}

/** One of the two sources of a voice. */
class Synth78Tone {
  /** None for noise. */
  waveform: Waveform | undefined = saw
  semitones = 0
  /** 0 stays at the middle key. */
  tracking = 1
  gain = 0
}

export const waveforms = [saw, triangle, square, sine, undefined]

/** What the filter gives of its low, band and high outputs. */
const lowpass = [1, 0, 0] as const
const filterOutputs = [lowpass, lowpass, [0, 0, 1], [0, 1, 0], [1, 0, -1]] as const
const steepLowpass = 1

const middleKey = 60
const samples = new Float32Array(tickFrames)

class Source {
  private readonly tone: Synth78Tone
  private readonly oscillator: Oscillator
  private readonly noise: Noise
  private waveform: Waveform | undefined
  private pitch = Number.NaN
  private gain = 0
  private gainStep = 0

  constructor(sampleRate: number, tone: Synth78Tone, seed: number) {
    this.tone = tone
    this.oscillator = new Oscillator(sampleRate, saw)
    this.noise = new Noise(seed)
  }

  steer(key: number, frames: number): void {
    const { oscillator } = this
    const { waveform, semitones, tracking, gain } = this.tone
    const pitch = middleKey + (key - middleKey) * tracking + semitones
    if (frames === 0) {
      oscillator.phase = 0
      this.gain = gain
    }
    this.gainStep = frames === 0 ? 0 : (gain - this.gain) / frames
    if (waveform && waveform !== this.waveform) oscillator.play(waveform)
    if (pitch !== this.pitch) oscillator.tune(pitchToFrequency(pitch))
    this.waveform = waveform
    this.pitch = pitch
  }

  addTo(output: Float32Array, frames: number): void {
    const { oscillator, noise, gainStep } = this
    const { waveform } = this.tone
    let { gain } = this
    if (gain === 0 && gainStep === 0) return
    for (let i = 0; i < frames; i++) {
      gain += gainStep
      output[i] = (output[i] as number) + gain * (waveform ? oscillator.next() : noise.next())
    }
    this.gain = gain
  }
}

/** Two sources, a filter and two envelopes. */
export class Synth78Voice extends SynthVoice {
  readonly filterEnvelope: Envelope
  private readonly sound: Synth78Sound
  private readonly source1: Source
  private readonly source2: Source
  private readonly filter: MultimodeFilter
  private readonly secondFilter: MultimodeFilter
  private readonly drift: number

  constructor(sampleRate: number, sound: Synth78Sound, index: number) {
    super(sampleRate)
    this.sound = sound
    this.filterEnvelope = new Envelope(sampleRate / tickFrames)
    this.source1 = new Source(sampleRate, sound.tone1, 2 * index)
    this.source2 = new Source(sampleRate, sound.tone2, 2 * index + 1)
    this.filter = new MultimodeFilter(sampleRate)
    this.secondFilter = new MultimodeFilter(sampleRate)
    this.secondFilter.dampTo(1.848, 0)
    this.drift = driftOf(index)
  }

  override begin(pitch: number, gain: number, envelopeShare: number, darkness: number): void {
    this.filterEnvelope.start()
    super.begin(pitch, gain, envelopeShare, darkness)
  }

  steer(frames: number): void {
    const { sound, filter, secondFilter } = this
    const key = this.pitch + this.drift
    this.source1.steer(key, frames)
    this.source2.steer(key, frames)
    const envelope = this.filterEnvelope.next() * sound.envelopeOctaves * this.envelopeShare
    const frequency = this.cutoff(sound.cutoff + envelope, sound.filterTracking)
    filter.sweepTo(frequency, frames)
    const isSteep = sound.filterType === steepLowpass
    // Without resonance, the two of a steep one are flat together up to their frequency.
    filter.dampTo(isSteep ? sound.damping * 0.541 : sound.damping, frames)
    if (isSteep) secondFilter.sweepTo(frequency, frames)
  }

  render(mono: Float32Array, at: number, frames: number): void {
    const { envelope, gain, filter, secondFilter } = this
    const { filterType } = this.sound
    samples.fill(0)
    this.source1.addTo(samples, frames)
    this.source2.addTo(samples, frames)
    const [low, band, high] = filterOutputs[filterType] as (typeof filterOutputs)[number]
    if (filterType === steepLowpass) secondFilter.process(samples, frames, low, band, high)
    filter.process(samples, frames, low, band, high)
    for (let i = 0, j = at; i < frames; i++, j++)
      mono[j] = (mono[j] as number) + (samples[i] as number) * gain * envelope.next()
  }

  override release(): void {
    super.release()
    this.filterEnvelope.stop()
  }

  override reset(): void {
    super.reset()
    this.filterEnvelope.reset()
    this.filter.reset()
    this.secondFilter.reset()
  }
}
