import type { DeviceDescription, DeviceUid } from '@quavella/acp/audio/state/DeviceDescription'
import type { LiveAudioBindingsInfo } from '@quavella/acp/audio/state/LiveAudioBindingsState'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import type { AudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Observable } from 'rxjs'

/** What the engine client needs of the place it runs in: the sound engine itself, the audio devices and the audio files. */
export interface EngineHost {
  /** The engine that is heard. It lives as long as the host, whatever devices are open. */
  readonly live: EngineLink
  /** An engine that renders as fast as it can, for nobody to hear. Its maker closes it. */
  openOffline(sampleRate: number): EngineLink

  /** Milliseconds since the epoch at which the listener hears what the live engine gives at this second of its clock. */
  heardAt(time: number): number

  enumerateDevices(): Promise<readonly DeviceDescription[]>
  /** One event for each change of the devices. */
  readonly deviceChanges: Observable<void>
  /**
   * Opens these devices, or changes to them; without an input device, or with 0 input channels, no input is open
   * afterwards. Fails when one can't be had. Never waits for the user to touch the page: sound starts when it may.
   */
  openDevices(bindings: LiveAudioBindingsInfo): Promise<void>
  /** Nothing sounds and nothing moves on until the devices are opened again. */
  closeDevices(): Promise<void>
  /**
   * Tells what is open: whenever devices are opened, closed or lost, and when a latency has changed. None when
   * nothing is open.
   */
  readonly deviceInformation: Observable<DeviceInformation | undefined>

  /** Opens an audio file for one reading. Fails when it is missing or can't be decoded. */
  decodeAudio(filePath: string, blockFrames: number): Promise<DecodedAudio>

  /** Ends the live engine. */
  dispose(): Promise<void>
}

/** The way to one engine. */
export interface EngineLink {
  /**
   * Commands arrive in order, and each is answered by a `CommandResult`, also while no device is open. Whoever sends
   * one never changes what is in it.
   */
  send(command: FlatCommand): void
  /** Ends with an error when the engine breaks down, and completes when it is closed. */
  readonly events: Observable<FlatEvent>
  /**
   * Lets the engine play this audio under a number. Completes when its beginning can sound, the rest follows by itself;
   * fails when it can't be read.
   */
  lend(audio: number, blob: AudioBlob): Promise<void>
  /** Somebody waits for this audio: it is read before all that a song needs, and before what was hurried earlier. */
  hurry(audio: number): void
  takeBack(audio: number): void
  close(): void
}

export interface DeviceInformation {
  readonly sampleRate: number
  readonly numberOfInputChannels: number
  readonly numberOfOutputChannels: number
  /** The device that is really open, never the "Default" one. */
  readonly outputDeviceUid: DeviceUid
  readonly inputDeviceUid?: DeviceUid | undefined
  /** Both in frames. */
  readonly inputLatencySamples: number
  readonly outputLatencySamples: number
}

export interface DecodedAudio {
  readonly sampleRate: number
  readonly numberOfChannels: number
  readonly frames: number
  /** One array for each channel, `blockFrames` long in all blocks but the last, each with a buffer of its own that the reader may hand on. */
  readonly blocks: AsyncIterable<readonly Float32Array<ArrayBuffer>[]>
  /** The same from any frame on, as often as one likes before `close`, where the file allows it. */
  blocksFrom?(frame: number): AsyncIterable<readonly Float32Array<ArrayBuffer>[]>
  /** For whoever doesn't read `blocks` to the end. */
  close?(): void
}
