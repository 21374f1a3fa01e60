import type { AudioBlob, FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { JsonObject } from '@quavella/qutils/json'
import type { AudioFileFormat } from './AudioFileFormat.ts'
import type { StorageApi, StorageKey } from './StorageApi.ts'

/** Where a file is kept: with its project, with the instruments that all projects share, or until the app ends. */
export type StorageScope = 'project' | 'instrument' | 'session'

interface StoreAudioOptions {
  readonly metadata?: JsonObject
  /** Tells the shape of the audio, if it knows it, so that the file need not be read. */
  readonly nonLoadedBlob?: AudioBlob
  /** The project's files when not given. */
  readonly scope?: StorageScope
  /** Whether it came from the network, where anything may answer: refused unless it is audio, and as long as is known. */
  readonly isDownloaded?: boolean
  /** Fails when the device has no room. Otherwise such audio stays in memory, and can be read from there. */
  readonly mustOutliveApp?: boolean
}

/** Where a recording of an instrument comes from, and where it goes. The addresses are tried in their order. */
export interface SampleAddress {
  readonly addresses: readonly string[]
  readonly key: StorageKey
  readonly format: AudioFileFormat
}

export interface FileStorage extends StorageApi<Blob> {
  /** Sees what other pages have written and deleted. */
  lookAgain(): Promise<void>
}

/** The files of one project, and those that it shares. Keys of audio have no extension: the format adds it. */
export interface StorageManager {
  /** The files as such, for one to delete them. */
  getFileStorage(scope: StorageScope): FileStorage

  /** Adds these fields to what the device knows about a file. */
  setMetadata(key: StorageKey, metadata: JsonObject, scope: StorageScope): Promise<void>
  getMetadata(key: StorageKey, scope: StorageScope): Promise<JsonObject>

  /** Among the files of the instruments. */
  storeJsonData(text: string, key: StorageKey, metadata: JsonObject): Promise<void>
  readJsonData(key: StorageKey): Promise<JsonObject | undefined>

  /** Audio that can't be read and has no known shape is refused, and nothing is stored. */
  storeAudioBytes(
    bytes: Blob | Uint8Array<ArrayBuffer>,
    format: AudioFileFormat,
    key: StorageKey,
    options?: StoreAudioOptions,
  ): Promise<FileAudioBlob>
  /** What the device has of these, in one look: a song needs hundreds. What isn't known well enough is missing. */
  findSamples?(
    samples: readonly Pick<SampleAddress, 'key' | 'format'>[],
  ): Promise<readonly (FileAudioBlob | undefined)[]>
  /** Samples will be asked for in a moment. */
  expectSamples?(): void
  /**
   * Fetches and stores a file of an instrument without a load on the page. None where that can't be done, for whatever
   * reason.
   */
  bringSample?(sample: SampleAddress, signal?: AbortSignal): Promise<FileAudioBlob | undefined>
  /**
   * The same once there is nothing else to bring, in place of those that were named before. None where nobody does
   * that.
   */
  bringSamplesLater?(samples: readonly SampleAddress[]): Promise<void> | undefined
  /**
   * For an upload. The type of the result tells the format it really has: samples in memory come as WAV, and a
   * file that can't be converted comes as it is. None when there is nothing to read.
   */
  readAudioBytes(
    blob: AudioBlob,
    format: AudioFileFormat,
    key: StorageKey,
    scope: StorageScope,
  ): Promise<Blob | undefined>
  /** The stored audio in whatever format it has. */
  readPlatformAudioBlob(key: StorageKey, scope: StorageScope): Promise<FileAudioBlob | undefined>
}

/** The files of all projects. */
export interface ProjectFiles {
  /** What the user works on now stays, and what they opened longest ago makes room first; "" is no project. */
  open(projectId: string): void
  /** Deletes the audio of all other projects, unless somebody has them open. */
  keepOnly(projectIds: ReadonlySet<string>): Promise<void>
}

export interface StorageManagerFactory {
  /** The same manager for each request. */
  getProjectStorageManager(projectId: string): StorageManager
  /** Missing where nothing outlives the app. */
  readonly projectFiles?: ProjectFiles
}
