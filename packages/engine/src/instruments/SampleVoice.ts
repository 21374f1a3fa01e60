import type { AudioContent } from '../audio/AudioContent.ts'
import { Envelope } from '../dsp/Envelope.ts'
import { pitchToFrequency } from '../dsp/pitchToFrequency.ts'
import type { Sample } from './KeyMap.ts'
import { SampleStream } from './SampleStream.ts'
import { cutSeconds, Voice } from './VoicedInstrument.ts'

/** Frames between two steps of a glide. */
const glideStep = 32
const scratchLeft = new Float32Array(128)
const scratchRight = new Float32Array(128)

/** One recording that sounds. */
export class SampleVoice extends Voice {
  readonly envelope: Envelope
  group: string | undefined
  private readonly sampleRate: number
  private readonly stream = new SampleStream()
  private sample: Sample | undefined
  private left = 0
  private right = 0
  /** What stays of the sound above the filter's frequency, and how fast that filter follows. */
  private brightness = 1
  private follow = 1
  private lowLeft = 0
  private lowRight = 0
  /** Where the glide stands. */
  pitch = 0
  private pitchGoal = 0
  private pitchStep = 0
  private untilStep = 0

  constructor(sampleRate: number) {
    super()
    this.sampleRate = sampleRate
    this.envelope = new Envelope(sampleRate)
  }

  get idle(): boolean {
    return this.envelope.idle
  }

  get looping(): boolean {
    return this.stream.looping
  }

  /** Shape the envelope first. A `pan` beyond the sides stays there. */
  play(sample: Sample, content: AudioContent, pitch: number, gain: number, pan = sample.pan): void {
    const angle = (Math.min(Math.max(pan, 0), 1) * Math.PI) / 2
    const level = gain * sample.gain * Math.SQRT2
    this.left = level * Math.cos(angle)
    this.right = level * Math.sin(angle)
    this.sample = sample
    this.stream.start(sample, content)
    this.glideTo(pitch, 0)
    this.envelope.start()
  }

  /** Keeps `brightness`, a gain, of what lies above `frequency`. */
  darken(brightness: number, frequency: number): void {
    this.brightness = brightness
    this.follow = 1 - Math.exp((-2 * Math.PI * frequency) / this.sampleRate)
  }

  glideTo(pitch: number, seconds: number): void {
    this.pitchGoal = pitch
    const steps = Math.round((seconds * this.sampleRate) / glideStep)
    if (steps === 0) this.pitch = pitch
    this.pitchStep = steps === 0 ? 0 : (pitch - this.pitch) / steps
    this.untilStep = glideStep
    this.tune()
  }

  release(): void {
    if (!this.sample?.oneShot) this.envelope.stop()
  }

  override cut(): void {
    super.cut()
    this.envelope.stop(cutSeconds)
  }

  reset(): void {
    this.envelope.reset()
    this.stream.stop()
    this.group = undefined
    this.brightness = 1
    this.lowLeft = 0
    this.lowRight = 0
  }

  /** Adds `frames` samples, at most 128. */
  render(left: Float32Array, right: Float32Array, frames: number): void {
    for (let at = 0; at < frames && !this.idle; ) {
      const part = this.pitchStep === 0 ? frames - at : Math.min(frames - at, this.untilStep)
      this.stream.read(scratchLeft, scratchRight, part)
      if (this.brightness < 1) this.filter(part)
      this.add(left, right, at, part)
      if (this.pitchStep !== 0) this.glide(part)
      if (this.stream.ended) this.envelope.reset()
      at += part
    }
  }

  private add(left: Float32Array, right: Float32Array, at: number, frames: number): void {
    const { envelope, left: leftGain, right: rightGain } = this
    for (let i = 0, j = at; i < frames; i++, j++) {
      const level = envelope.next()
      left[j] = (left[j] as number) + (scratchLeft[i] as number) * level * leftGain
      right[j] = (right[j] as number) + (scratchRight[i] as number) * level * rightGain
    }
  }

  private filter(frames: number): void {
    const { brightness, follow } = this
    let { lowLeft, lowRight } = this
    for (let i = 0; i < frames; i++) {
      const left = scratchLeft[i] as number
      const right = scratchRight[i] as number
      lowLeft += (left - lowLeft) * follow
      lowRight += (right - lowRight) * follow
      scratchLeft[i] = lowLeft + (left - lowLeft) * brightness
      scratchRight[i] = lowRight + (right - lowRight) * brightness
    }
    this.lowLeft = lowLeft
    this.lowRight = lowRight
  }

  private glide(frames: number): void {
    this.untilStep -= frames
    if (this.untilStep > 0) return
    this.untilStep = glideStep
    if (Math.abs(this.pitchGoal - this.pitch) <= Math.abs(this.pitchStep)) this.glideTo(this.pitchGoal, 0)
    else {
      this.pitch += this.pitchStep
      this.tune()
    }
  }

  private tune(): void {
    const { detune = 1, root } = this.sample ?? {}
    const transposition = root === undefined ? 1 : pitchToFrequency(this.pitch) / pitchToFrequency(root)
    this.stream.speed = detune * transposition
  }
}
