import type { DeviceDescription } from '@quavella/acp/audio/state/DeviceDescription'
import type { LiveAudioBindingsInfo } from '@quavella/acp/audio/state/LiveAudioBindingsState'
import offlineWorkerUrl from '@quavella/engine/hosts/offlineWorker?worker&url'
import type {
  DecodedAudio,
  DeviceInformation,
  EngineHost,
  EngineLink,
} from '@quavella/korvane_audio_api/EngineHost'
import { Logger } from '@quavella/qlogger/Logger'
import { ignored } from '@quavella/qutils/promises'
import { Sequencer } from '@quavella/qutils/Sequencer'
import { Subject } from 'rxjs'
import { DecoderStreamService } from '../codecs/DecoderStreamService.ts'
import { describeDevices, sampleRate, toBrowserId, toDeviceUid } from './audioDevices.ts'
import { canChooseOutput, EngineOutput } from './EngineOutput.ts'
import { EnginePort } from './EnginePort.ts'
import { GapMeter } from './GapMeter.ts'
import { LatencyMeter } from './LatencyMeter.ts'
import { LiveEngine } from './LiveEngine.ts'
import { LiveInput } from './LiveInput.ts'

const logger = new Logger('BrowserEngineHost')

/** What the user does when the browser lets sound begin. A finger counts when it is lifted. */
const touches = ['pointerdown', 'pointerup', 'keydown']
const millisecondsBetweenLooks = 500
const fadeMilliseconds = 100
/** Milliseconds without a sound or a touch after which the audio thread stops, until the next one. */
const restsAfter = 30_000
/** Milliseconds without a sound after which a device that could not keep up gets another chance. */
const forgivesAfter = 60_000

/** The engine in an audio worklet of this page, with the devices that the browser lets it have. */
export class BrowserEngineHost implements EngineHost {
  readonly live: LiveEngine
  readonly deviceChanges = new Subject<void>()
  readonly deviceInformation = new Subject<DeviceInformation | undefined>()
  private output: EngineOutput
  private readonly ended = new AbortController()
  /** Of the devices, one at a time. */
  private readonly changes = new Sequencer()
  /** Of the output. On a busy machine one gets ready for seconds, and whoever leaves must not wait for it. */
  private readonly replacements = new Sequencer()
  private devices: readonly DeviceDescription[] = []
  /** None while the devices are closed. */
  private wanted: LiveAudioBindingsInfo | undefined
  private input: LiveInput | undefined
  /** The user has let an input be opened. */
  private allowed = false
  private latency = new LatencyMeter()
  private gaps = new GapMeter()
  private lastTouch = performance.now()
  private lastSound = performance.now()

  private constructor(output: EngineOutput) {
    this.output = output
    this.live = new LiveEngine(output.port)
    const { signal } = this.ended
    for (const touch of touches) addEventListener(touch, () => this.start(), { capture: true, signal })
    navigator.mediaDevices.addEventListener('devicechange', () => void this.followDevices(), { signal })
    // What a key of the system starts comes without a touch of the page.
    this.live.calls.subscribe(() => {
      if (!this.output.isStarted) this.start()
    })
    const looks = setInterval(() => this.lookAtOutput(), millisecondsBetweenLooks)
    signal.addEventListener('abort', () => clearInterval(looks))
  }

  /** Fails when the engine can't be loaded. */
  static async create(): Promise<BrowserEngineHost> {
    return new BrowserEngineHost(await EngineOutput.create())
  }

  openOffline(rate: number): EngineLink {
    const worker = new Worker(offlineWorkerUrl, { type: 'module' })
    const port = new EnginePort(worker, rate, () => worker.terminate())
    worker.addEventListener('error', () => port.breakDown())
    return port
  }

  heardAt(time: number): number {
    return this.output.heardAt(time)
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
      await this.output.stop()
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
    await this.changes.run(() => this.output.close())
  }

  private start(): void {
    this.lastTouch = performance.now()
    // During a phone call the browser refuses. The next touch asks again.
    if (this.wanted) void ignored(this.output.start())
  }

  private async openInput({ inputDeviceUid, numberOfInputChannels }: LiveAudioBindingsInfo): Promise<void> {
    if (!inputDeviceUid || numberOfInputChannels === 0) {
      this.closeInput()
      return
    }
    const id = toBrowserId(inputDeviceUid, 'input', this.devices)
    if (this.input?.serves(id, numberOfInputChannels)) return
    const opened = await LiveInput.open(id, numberOfInputChannels, this.output.node)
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
    if (id === this.output.device) return
    await this.output.choose(id)
    this.latency = new LatencyMeter()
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

  private lookAtOutput(): void {
    const { wanted, output, live, latency, gaps } = this
    const now = performance.now()
    // Somebody may be about to sing.
    if (live.memory.sounding || this.input) this.lastSound = now
    if (output.isPatient && now - this.lastSound > forgivesAfter) {
      this.lastSound = now
      this.takeLessTime().catch((error) => logger.warn('The device keeps its sound in reserve', error))
    }
    if (!wanted || !output.runs) return
    if (now - Math.max(this.lastSound, this.lastTouch) > restsAfter) {
      void output.stop()
      return
    }
    if (latency.add(output.latency)) this.report()
    if (gaps.add(output.gaps, live.memory.sounding) && !live.memory.occupied)
      this.takeMoreTime().catch((error) => logger.warn('The device goes on running out of sound', error))
  }

  /** Lets an engine with more sound in reserve take over, since the device can't keep up. */
  private takeMoreTime(): Promise<void> {
    return this.replaceOutput(
      (output) => output.withMorePatience(),
      () => this.live.memory.occupied,
    )
  }

  /** Keys sound sooner then. */
  private takeLessTime(): Promise<void> {
    return this.replaceOutput(
      (output) => output.withoutPatience(),
      () => this.live.memory.sounding,
    )
  }

  private replaceOutput(
    open: (output: EngineOutput) => Promise<EngineOutput | undefined>,
    isBusy: () => boolean,
  ): Promise<void> {
    const { output, live } = this
    this.gaps = new GapMeter()
    return this.replacements.run(async () => {
      // It has been replaced since.
      if (output !== this.output) return
      const next = await open(output)
      if (!next) return
      await live.prepare(next.port)
      await this.changes.run(() => this.handOver(next, isBusy))
    })
  }

  private async handOver(next: EngineOutput, isBusy: () => boolean): Promise<void> {
    const { output, live } = this
    if (output.runs) await next.start()
    if (isBusy() || next.device !== output.device || this.ended.signal.aborted) {
      live.dismissSuccessor()
      await next.close()
      return
    }
    this.output = next
    if (output.isStarted) void ignored(next.start())
    live.handOver(output.time)
    this.input?.leadTo(next.node)
    setTimeout(() => void output.close(), fadeMilliseconds)
    if (this.wanted) this.report()
  }

  private report(): void {
    const { input, output, latency, devices } = this
    this.deviceInformation.next({
      sampleRate,
      numberOfInputChannels: input?.channels ?? 0,
      numberOfOutputChannels: 2,
      outputDeviceUid: toDeviceUid(output.device, 'output', devices),
      inputDeviceUid: input && toDeviceUid(input.deviceId, 'input', devices),
      inputLatencySamples: Math.round((input?.latency ?? 0) * sampleRate),
      outputLatencySamples: Math.round(latency.latency * sampleRate),
    })
  }
}

const noteLoss = (error: unknown): void =>
  logger.warn('An audio device is gone, and none takes its place', error)
