import type { DeviceDescription } from '@quavella/acp/audio/devices/DeviceDescription'
import type { LiveAudioBindingsInfo } from '@quavella/acp/audio/devices/LiveAudioBindingsState'
import { limiterLatency } from '@quavella/engine/dsp/PeakLimiter'
import offlineWorkerUrl from '@quavella/engine/hosts/offlineWorker?worker&url'
import workletUrl from '@quavella/engine/hosts/worklet?worker&url'
import type {
  DecodedAudio,
  DeviceInformation,
  EngineHost,
  EngineLink,
} from '@quavella/korvane_audio_api/EngineHost'
import { Logger } from '@quavella/qlogger/Logger'
import { Sequencer } from '@quavella/qutils/Sequencer'
import { Subject } from 'rxjs'
import { DecoderStreamService } from '../codecs/DecoderStreamService.ts'
import { blockSize, describeDevices, sampleRate, toBrowserId, toDeviceUid } from './audioDevices.ts'
import { EnginePort } from './EnginePort.ts'
import { LatencyMeter } from './LatencyMeter.ts'
import { LiveInput } from './LiveInput.ts'
import { openWorkshop } from './openWorkshop.ts'

const logger = new Logger('BrowserEngineHost')

/** What the user does when the browser lets sound begin. A finger counts when it is lifted. */
const touches = ['pointerdown', 'pointerup', 'keydown']
const millisecondsBetweenEstimates = 500

/** Missing in the types, and in some browsers. */
interface OutputChoice {
  readonly sinkId: string
  setSinkId(id: string): Promise<void>
}
const canChooseOutput = (): boolean => 'setSinkId' in AudioContext.prototype

/** The engine in an audio worklet of this page, with the devices that the browser lets it have. */
export class BrowserEngineHost implements EngineHost {
  readonly live: EnginePort
  readonly deviceChanges = new Subject<void>()
  readonly deviceInformation = new Subject<DeviceInformation | undefined>()
  private readonly context: AudioContext & Partial<OutputChoice>
  private readonly node: AudioWorkletNode
  private readonly ended = new AbortController()
  /** Of the devices, one at a time. */
  private readonly changes = new Sequencer()
  private devices: readonly DeviceDescription[] = []
  /** None while the devices are closed. */
  private wanted: LiveAudioBindingsInfo | undefined
  private input: LiveInput | undefined
  /** The user has let an input be opened. */
  private allowed = false
  private output = new LatencyMeter()

  private constructor(context: AudioContext) {
    this.context = context
    this.node = new AudioWorkletNode(context, 'engine', { outputChannelCount: [2] })
    this.node.connect(context.destination)
    this.live = new EnginePort(this.node.port, sampleRate, () => this.node.disconnect())
    const { signal } = this.ended
    signal.addEventListener('abort', openWorkshop(this.node))
    this.node.addEventListener('processorerror', () => this.live.breakDown(), { signal })
    for (const touch of touches) addEventListener(touch, () => this.start(), { capture: true, signal })
    navigator.mediaDevices.addEventListener('devicechange', () => void this.followDevices(), { signal })
    const estimates = setInterval(() => this.estimateLatency(), millisecondsBetweenEstimates)
    signal.addEventListener('abort', () => clearInterval(estimates))
  }

  /** Fails when the engine can't be loaded. */
  static async create(): Promise<BrowserEngineHost> {
    const context = new AudioContext({ sampleRate, latencyHint: blockSize / sampleRate })
    try {
      // Where sound is allowed already it would begin by itself.
      await context.suspend()
      await context.audioWorklet.addModule(workletUrl)
      return new BrowserEngineHost(context)
    } catch (error) {
      await context.close()
      throw error
    }
  }

  openOffline(rate: number): EngineLink {
    const worker = new Worker(offlineWorkerUrl, { type: 'module' })
    const port = new EnginePort(worker, rate, () => worker.terminate())
    worker.addEventListener('error', () => port.breakDown())
    return port
  }

  heardAt(time: number): number {
    const { contextTime = 0, performanceTime = 0 } = this.context.getOutputTimestamp()
    // The page's own clock stands still while the device sleeps.
    return Date.now() - performance.now() + performanceTime + (time - contextTime) * 1000
  }

  async enumerateDevices(): Promise<readonly DeviceDescription[]> {
    const listed = await navigator.mediaDevices.enumerateDevices()
    this.devices = describeDevices(listed.filter(({ kind }) => kind !== 'audiooutput' || canChooseOutput()))
    return this.devices
  }

  openDevices(bindings: LiveAudioBindingsInfo): Promise<void> {
    return this.changes.run(async () => {
      await this.enumerateDevices()
      await this.openInput(bindings)
      await this.openOutput(bindings)
      this.wanted = bindings
      this.start()
      this.report()
    })
  }

  closeDevices(): Promise<void> {
    return this.changes.run(async () => {
      this.wanted = undefined
      this.closeInput()
      await this.context.suspend()
      this.deviceInformation.next(undefined)
    })
  }

  decodeAudio(filePath: string, blockFrames: number): Promise<DecodedAudio> {
    return DecoderStreamService.decodeAll(filePath, blockFrames)
  }

  async dispose(): Promise<void> {
    this.ended.abort()
    this.wanted = undefined
    this.closeInput()
    this.live.close()
    await this.context.close()
  }

  /** Before the first touch the browser leaves this undone, and wants to be asked again with it. */
  private start(): void {
    if (this.wanted && this.context.state !== 'running') void this.context.resume()
  }

  private async openInput({ inputDeviceUid, numberOfInputChannels }: LiveAudioBindingsInfo): Promise<void> {
    if (!inputDeviceUid || numberOfInputChannels === 0) {
      this.closeInput()
      return
    }
    const id = toBrowserId(inputDeviceUid, 'input', this.devices)
    if (this.input?.serves(id, numberOfInputChannels)) return
    const opened = await LiveInput.open(id, numberOfInputChannels, this.node)
    this.closeInput()
    if (this.ended.signal.aborted) opened.close()
    else this.useInput(opened)
  }

  private useInput(input: LiveInput): void {
    this.input = input
    input.track.addEventListener('ended', () => {
      if (input === this.input) this.closeInput()
      void this.followDevices()
    })
    // Only now the browser tells which devices there are.
    if (!this.allowed) void this.followDevices()
    this.allowed = true
  }

  private closeInput(): void {
    this.input?.close()
    this.input = undefined
  }

  private async openOutput({ outputDeviceUid }: LiveAudioBindingsInfo): Promise<void> {
    const id = toBrowserId(outputDeviceUid, 'output', this.devices) ?? ''
    if (id === this.context.sinkId) return
    await this.context.setSinkId?.(id)
    this.output = new LatencyMeter()
  }

  /** Another device takes the place of one that is gone, until that is back. */
  private followDevices(): Promise<void> {
    return this.changes.run(async () => {
      await this.enumerateDevices()
      const { wanted } = this
      if (wanted) {
        await this.openOutput(wanted).catch(noteLoss)
        await this.openInput(wanted).catch(noteLoss)
        this.report()
      }
      this.deviceChanges.next()
    })
  }

  private estimateLatency(): void {
    const { state, baseLatency, outputLatency } = this.context
    if (this.wanted && state === 'running' && this.output.add(baseLatency + outputLatency)) this.report()
  }

  private report(): void {
    const { input, output, devices } = this
    this.deviceInformation.next({
      sampleRate,
      numberOfInputChannels: input?.channels ?? 0,
      numberOfOutputChannels: 2,
      outputDeviceUid: toDeviceUid(this.context.sinkId, 'output', devices),
      inputDeviceUid: input && toDeviceUid(input.deviceId, 'input', devices),
      inputLatencySamples: Math.round((input?.latency ?? 0) * sampleRate),
      // Of all that the engine does, only the limiter in front of the loudspeaker is not in its own times.
      outputLatencySamples: Math.round(output.latency * sampleRate) + limiterLatency,
    })
  }
}

const noteLoss = (error: unknown): void =>
  logger.warn('An audio device is gone, and none takes its place', error)
