/*
 * Lets the sound engine run inside the calling process, behind the EngineHost interface. Each
 * InProcessLink owns one Engine: commands go in through send, events come out through the link's
 * subject, and audio that the engine orders is served by SoundLoans, which supplies it back to the
 * engine. All links of a host draw on one SoundArchive. Devices are mere descriptions here:
 * openDevices notes the bindings and reports them, and run then moves the live engine on by hand.
 */
import { ChannelDescription, DeviceDescription, DeviceUid } from '@quavella/acp/audio/state/DeviceDescription'
import type { LiveAudioBindingsInfo } from '@quavella/acp/audio/state/LiveAudioBindingsState'
import { Engine } from '@quavella/engine/runtime/Engine'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import type { AudioBlob } from '@quavella/qproject/content/AudioBlob'
import { equals } from '@quavella/qutils/equals'
import { Subject } from 'rxjs'
import type { DecodedAudio, DeviceInformation, EngineHost, EngineLink } from './EngineHost.ts'
import { nameOf, openSource } from './sounds/audioSources.ts'
import type { SoundSource } from './sounds/convertSource.ts'
import { MemorySampleStore } from './sounds/SampleStore.ts'
import { SoundArchive } from './sounds/SoundArchive.ts'
import { SoundLoans } from './sounds/SoundLoans.ts'

const sampleRate = 48000
const backend = 'Memory'
/** Frames that an engine renders at a time. */
const quantum = 128

const device = (id: string, inputs: number, outputs: number): DeviceDescription =>
  new DeviceDescription({
    uid: new DeviceUid({ backend, id }),
    name: id,
    inputChannels: Array.from({ length: inputs }, (_, index) => new ChannelDescription({ index })),
    outputChannels: Array.from({ length: outputs }, (_, index) => new ChannelDescription({ index })),
    hasSeparateInputsAndOutputs: true,
    isAssignedToDefaultInput: inputs > 0,
    isAssignedToDefaultOutput: outputs > 0,
    availableSampleRates: [sampleRate],
    availableBufferSizes: [quantum],
    defaultBufferSize: quantum,
  })

interface Options {
  readonly decodeAudio?: EngineHost['decodeAudio']
}

/**
 * Runs the sound engine in this very process, without audio devices: the service renders mixes with it, which
 * keeps the thread busy to their end, and tests move its clock by hand.
 */
export class NodeEngineHost implements EngineHost {
  readonly live: InProcessLink
  readonly deviceChanges = new Subject<void>()
  readonly deviceInformation = new Subject<DeviceInformation | undefined>()
  /**
   * The order matters: a request that names no device gets the first one that fits.
   */
  devices: readonly DeviceDescription[] = [device('speaker', 0, 2), device('microphone', 2, 0)]
  private readonly decode: EngineHost['decodeAudio']
  private readonly archive = new SoundArchive(new MemorySampleStore())
  private open: LiveAudioBindingsInfo | undefined
  private frames = 0

  constructor({ decodeAudio = refuseFiles }: Options = {}) {
    this.decode = decodeAudio
    this.live = this.openOffline(sampleRate)
  }

  /**
   * The parameter hides the constant of the same name, so a mix can have a rate of its own.
   * Whoever opens such a link has to close it, as dispose closes the live one alone.
   */
  openOffline(sampleRate: number): InProcessLink {
    return new InProcessLink(sampleRate, this.archive, (blob) => openSource(blob, this.decode))
  }

  /** At once: there is no way from here to a loudspeaker. */
  heardAt(): number {
    return Date.now()
  }

  async enumerateDevices(): Promise<readonly DeviceDescription[]> {
    return this.devices
  }

  async openDevices(bindings: LiveAudioBindingsInfo): Promise<void> {
    const { inputDeviceUid, outputDeviceUid, numberOfInputChannels } = bindings
    // Both lookups come before any change: when one throws, the earlier bindings stay and nothing
    // is reported.
    const output = this.find(outputDeviceUid, ({ outputChannels }) => outputChannels.length > 0)
    const input =
      numberOfInputChannels > 0 && inputDeviceUid
        ? this.find(inputDeviceUid, ({ inputChannels }) => inputChannels.length > 0)
        : undefined
    this.open = bindings
    // Subscribers are called before this promise resolves, so KorvaneDeviceService can then wait
    // for what it stores in answer.
    this.deviceInformation.next({
      sampleRate,
      numberOfInputChannels: input?.inputChannels.length ?? 0,
      numberOfOutputChannels: 2,
      outputDeviceUid: output.uid,
      inputDeviceUid: input?.uid,
      inputLatencySamples: 0,
      outputLatencySamples: 0,
    })
  }

  async closeDevices(): Promise<void> {
    this.open = undefined
    this.deviceInformation.next(undefined)
  }

  decodeAudio(filePath: string, blockFrames: number): Promise<DecodedAudio> {
    return this.decode(filePath, blockFrames)
  }

  /** Lets the live engine play so many frames into the open devices; the input is silent where it ends. */
  run(frames: number, input: readonly Float32Array[] = []): [left: Float32Array, right: Float32Array] {
    const left = new Float32Array(frames)
    const right = new Float32Array(frames)
    // While the devices are closed the result is silence, and the frame count stands still.
    if (!this.open) return [left, right]
    // The last block may be short: 300 frames are rendered as 128, 128 and 44.
    for (let at = 0; at < frames; at += quantum) {
      const end = Math.min(at + quantum, frames)
      const heard = input.map((samples) => {
        // A new block is all zeros and subarray stops where the samples end: of 200 samples, the
        // second block gets the last 72 and keeps 56 zeros.
        const block = new Float32Array(end - at)
        block.set(samples.subarray(at, end))
        return block
      })
      // The subarrays are views, so what the engine writes lands directly in the result.
      this.live.render(heard, left.subarray(at, end), right.subarray(at, end), this.frames)
      this.frames += end - at
    }
    return [left, right]
  }

  async dispose(): Promise<void> {
    this.live.close()
  }

  private find(uid: DeviceUid | undefined, fits: (device: DeviceDescription) => boolean): DeviceDescription {
    const fitting = this.devices.filter(fits)
    // Without a uid, or with one that has no id, the first fitting device will do. A named one
    // must be equal as a whole, or the search throws.
    const found = uid?.id ? fitting.find((device) => equals(device.uid, uid)) : fitting[0]
    if (!found) throw new Error(`No such device: ${uid}`)
    return found
  }
}

/**
 * Async, so that the refusal is a rejected promise like any other failed decoding.
 */
async function refuseFiles(filePath: string): Promise<never> {
  throw new Error(`Nothing here reads audio files: ${filePath}`)
}

class InProcessLink implements EngineLink {
  readonly events = new Subject<FlatEvent>()
  private readonly engine: Engine
  private readonly loans: SoundLoans
  private readonly read: (blob: AudioBlob) => Promise<SoundSource>

  constructor(sampleRate: number, archive: SoundArchive, read: (blob: AudioBlob) => Promise<SoundSource>) {
    this.read = read
    // Engine and loans need each other. The callback looks up the loans when it is called, not
    // when it is made; an order during the engine's construction would find none, as they are
    // assigned just below.
    this.engine = new Engine(sampleRate, (event) => this.events.next(event), {
      order: (wanted) => this.loans.serve(wanted),
    })
    this.loans = new SoundLoans(archive, sampleRate, (supply) => this.engine.supply(supply))
  }

  /** Answers on a later turn, as an engine elsewhere does. */
  send(command: FlatCommand): void {
    queueMicrotask(() => this.engine.handle(command))
  }

  lend(audio: number, blob: AudioBlob): Promise<void> {
    // The reading is handed over as a function, so that the loans can put it off or leave it out.
    return this.loans.lend(audio, nameOf(blob), () => this.read(blob))
  }

  hurry(audio: number): void {
    this.loans.hurry(audio)
  }

  takeBack(audio: number): void {
    this.loans.takeBack(audio)
  }

  render(input: readonly Float32Array[], left: Float32Array, right: Float32Array, frame: number): void {
    this.engine.render(input, left, right, left.length, frame)
  }

  close(): void {
    this.loans.close()
    // This ends an EngineInvoker on the link: it rejects the requests still waiting and completes
    // its own notices.
    this.events.complete()
  }
}
