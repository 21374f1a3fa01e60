import { valueData } from '@quavella/qutils/data'
import type { DeviceUid } from './DeviceDescription.ts'

interface Bindings {
  sampleRate: number
  numberOfInputChannels: number
  numberOfOutputChannels: number
  outputDeviceUid?: DeviceUid | undefined
  /** In frames. */
  blockSize: number
  inputDeviceUid?: DeviceUid | undefined
}

/** The devices that the engine plays and records through, and how. */
export class LiveAudioBindingsInfo extends valueData<Bindings>() {
  constructor(fields: Partial<Bindings> = {}) {
    super({
      sampleRate: 48000,
      numberOfInputChannels: 0,
      numberOfOutputChannels: 2,
      blockSize: 1024,
      ...fields,
    })
  }

  override toString(): string {
    const { sampleRate, numberOfInputChannels, numberOfOutputChannels, blockSize } = this
    return `LiveAudioBindingsInfo{sampleRate: ${sampleRate}, numberOfInputChannels: ${numberOfInputChannels}, numberOfOutputChannels: ${numberOfOutputChannels}, outputDeviceUid: ${this.outputDeviceUid}, blockSize: ${blockSize}, inputDeviceUid: ${this.inputDeviceUid}}`
  }
}

/**
 * In frames at the sample rate in effect. What a recording must be moved by is the sum of all four, the last two of which
 * are 0 in browsers.
 */
class LiveAudioBindingsLatency extends valueData<{
  inputLatencySamples: number
  outputLatencySamples: number
  processingLatencySamples: number
  roundtripLatencyCorrectionTerm: number
}>() {
  static readonly none = new LiveAudioBindingsLatency({
    inputLatencySamples: 0,
    outputLatencySamples: 0,
    processingLatencySamples: 0,
    roundtripLatencyCorrectionTerm: 0,
  })
}

export class LiveAudioBindingsState extends valueData<{
  /** As last asked for. */
  requested: LiveAudioBindingsInfo
  /** As the engine last reported them. */
  current: LiveAudioBindingsInfo
  latency: LiveAudioBindingsLatency
  active: boolean
}>() {
  static readonly empty = new LiveAudioBindingsState({
    requested: new LiveAudioBindingsInfo(),
    current: new LiveAudioBindingsInfo(),
    latency: LiveAudioBindingsLatency.none,
    active: false,
  })
}
