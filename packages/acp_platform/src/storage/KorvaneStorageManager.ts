/*
 * Stores audio and JSON files together with what is known about them, and turns stored audio into
 * blobs that hold a path and a shape: duration, frames, sample rate and channels. Files lie under
 * a key with the extension of their format, while metadata lies under the key without it. A shape
 * that is once noted spares later calls from opening the file. Instrument files are looked up in
 * the known keys; project files may change from elsewhere, so they are looked for again and
 * checked. Samples can also be brought by a worker, which reports their shapes.
 */
import { audioShape } from '@quavella/acp/project_management/journalCodecs'
import { AudioFileFormat } from '@quavella/acp/storage/AudioFileFormat'
import type { StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'
import type { SampleAddress, StorageManager, StorageScope } from '@quavella/acp/storage/StorageManager'
import { Logger } from '@quavella/qlogger/Logger'
import { type AudioBlob, BufferAudioBlob, FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { object } from '@quavella/qutils/codecs'
import { decodeWithExtraLogs, type JsonObject } from '@quavella/qutils/json'
import { AudioFileHeader } from '../audio_files/AudioFileHeader.ts'
import { WavWriter } from '../audio_files/WavWriter.ts'
import { convertAudio } from '../codecs/convertAudio.ts'
import { isInMemory, keepInMemory, openStoredFile } from '../openStoredFile.ts'
import type { Deliveries } from './Deliveries.ts'
import type { AudioShape } from './deliveryWorker.ts'
import { StoredResourceMetadataRegistry } from './StoredResourceMetadataRegistry.ts'

const logger = new Logger('KorvaneStorageManager', { scope: 'ACP' })

interface FileStorage extends StorageApi<Blob> {
  /** By which the engine finds a file. */
  getPath(key: StorageKey): string
  /** Of all files, by their texts. */
  readKeys(): Promise<ReadonlyMap<string, unknown>>
  /** Sees what has been changed from elsewhere. */
  lookAgain(): Promise<void>
}

export class KorvaneStorageManager implements StorageManager {
  readonly getFileStorage: (scope: StorageScope) => FileStorage
  /**
   * Without it `expectSamples` does nothing, and `bringSample` and `bringSamplesLater` answer
   * undefined.
   */
  private readonly deliveries: Deliveries | undefined

  constructor(getFileStorage: (scope: StorageScope) => FileStorage, deliveries?: Deliveries) {
    this.getFileStorage = getFileStorage
    this.deliveries = deliveries
  }

  async setMetadata(key: StorageKey, metadata: JsonObject, scope: StorageScope): Promise<void> {
    const registry = await StoredResourceMetadataRegistry.getOrCreate(this.getFileStorage(scope))
    registry.setMetadata(key, metadata)
  }

  async getMetadata(key: StorageKey, scope: StorageScope): Promise<JsonObject> {
    const registry = await StoredResourceMetadataRegistry.getOrCreate(this.getFileStorage(scope))
    return registry.getMetadata(key)
  }

  /**
   * The file comes first, so that a failed write leaves no metadata for a file that is not there.
   */
  async storeJsonData(text: string, key: StorageKey, metadata: JsonObject): Promise<void> {
    await this.getFileStorage('instrument').write(key, new Blob([text]))
    await this.setMetadata(key, metadata, 'instrument')
    logger.debug(`Wrote JSON file ${key} to storage`)
  }

  async readJsonData(key: StorageKey): Promise<JsonObject | undefined> {
    const file = await this.getFileStorage('instrument').read(key)
    return file && object.read(decodeWithExtraLogs(await file.text()))
  }

  /**
   * The shape comes from `nonLoadedBlob` if that has one, and otherwise from the header of the
   * bytes. A header that can't be read therefore fails the call before anything is written.
   */
  async storeAudioBytes(
    bytes: Blob | Uint8Array<ArrayBuffer>,
    format: AudioFileFormat,
    key: StorageKey,
    options: Parameters<StorageManager['storeAudioBytes']>[3] = {},
  ): Promise<FileAudioBlob> {
    const { metadata, nonLoadedBlob, scope = 'project', isDownloaded = false, mustOutliveApp } = options
    const storage = this.getFileStorage(scope)
    const file = new Blob([bytes])
    const fileKey = key.addFileExtension(format)
    const filePath = storage.getPath(fileKey)
    const known = nonLoadedBlob && hasShape(nonLoadedBlob)
    const blob = known ? describe(filePath, nonLoadedBlob) : await readBlob(filePath, file)
    // Compared only with a shape that was known beforehand: one just read from these same bytes
    // would prove nothing.
    if (isDownloaded && known && !(await holds(file, blob))) {
      throw new Error(`What was downloaded is not ${key}`)
    }
    try {
      await storage.write(fileKey, file)
    } catch (error) {
      // Otherwise the bytes stay in memory, and the blob that is returned points there. No
      // metadata is noted, as storage has no such file.
      if (mustOutliveApp) throw error
      logger.warn(`There is no room for ${filePath}`, error)
      return blob.copy({ filePath: keepInMemory(file, format) })
    }
    const shape = audioShape.write(blob)
    // The shape stands after the caller's metadata and so wins over one in there. `isWhole` is
    // added only for a download, and lets `readChangingFile` skip its check.
    await this.setMetadata(key, { ...metadata, shape, ...(isDownloaded && { isWhole: true }) }, scope)
    logger.debug(`Wrote audio file ${filePath} to disk`)
    return blob
  }

  /**
   * Answers in the order of `samples`, with undefined for each that has to be fetched. No file is
   * opened: the keys tell whether it is there, and the metadata what it holds.
   */
  async findSamples(
    samples: readonly Pick<SampleAddress, 'key' | 'format'>[],
  ): Promise<readonly (FileAudioBlob | undefined)[]> {
    const storage = this.getFileStorage('instrument')
    const [keys, registry] = await Promise.all([
      storage.readKeys(),
      StoredResourceMetadataRegistry.getOrCreate(storage),
    ])
    return samples.map(({ key, format }) => {
      const fileKey = key.addFileExtension(format)
      const { shape } = registry.getMetadata(key)
      // Both are needed: a shape alone does not prove that the file is still there, and a file
      // alone does not tell its shape.
      if (shape === undefined || !keys.has(String(fileKey))) return undefined
      return describe(storage.getPath(fileKey), audioShape.read(shape))
    })
  }

  expectSamples(): void {
    this.deliveries?.getReady()
  }

  /**
   * The worker stores the file, and its shape is noted only after that. With undefined, no
   * metadata has been written.
   */
  async bringSample(
    { key, format, addresses }: SampleAddress,
    signal?: AbortSignal,
  ): Promise<FileAudioBlob | undefined> {
    const fileKey = key.addFileExtension(format)
    const shape = await this.deliveries?.bring({ key: fileKey, addresses }, signal)
    if (!shape) return undefined
    const blob = describe(this.getFileStorage('instrument').getPath(fileKey), shape)
    await this.setMetadata(key, { shape: audioShape.write(blob) }, 'instrument')
    return blob
  }

  bringSamplesLater(samples: readonly SampleAddress[]): Promise<void> | undefined {
    return this.deliveries && this.bringMissing(samples, this.deliveries)
  }

  private async bringMissing(samples: readonly SampleAddress[], worker: Deliveries): Promise<void> {
    const keys = await this.getFileStorage('instrument').readKeys()
    // Judged by the known keys alone, so files already stored cost no request.
    const missing = samples.filter(({ key, format }) => !keys.has(String(key.addFileExtension(format))))
    if (missing.length === 0) return
    // `index` counts in `missing`, not in `samples`: of A, B and C with B already stored, index 1
    // is C. Each shape is noted as its file arrives, not at the end of the list.
    await worker.bringLater(missing.map(toDelivery), (index, shape) => {
      const sample = missing[index]
      if (sample) void this.setMetadata(sample.key, { shape: { ...shape } }, 'instrument')
    })
  }

  async readAudioBytes(
    blob: AudioBlob,
    format: AudioFileFormat,
    key: StorageKey,
    scope: StorageScope,
  ): Promise<Blob | undefined> {
    // `format` matters for files only; samples held in a buffer are encoded as WAV.
    if (blob instanceof BufferAudioBlob) return WavWriter.encode(blob)
    if (!(blob instanceof FileAudioBlob)) return undefined
    // The key has no extension, so the path has to tell under which one the file was stored.
    const storedFormat = AudioFileFormat.ofFile(blob.filePath)
    // A blob whose write failed has a path in memory, and storage has nothing under its key.
    const file = isInMemory(blob.filePath)
      ? await openStoredFile(blob.filePath)
      : await this.getFileStorage(scope).read(key.addFileExtension(storedFormat))
    return file && toFormat(file, storedFormat, format, key)
  }

  /**
   * Outside of projects, the header is read only if no shape has been noted yet; it is then noted,
   * so the next call can answer without opening the file.
   */
  async readPlatformAudioBlob(key: StorageKey, scope: StorageScope): Promise<FileAudioBlob | undefined> {
    if (scope === 'project') return this.readChangingFile(key)
    const storage = this.getFileStorage(scope)
    const fileKey = await findStorageKeyFromKeyWithoutFormat(key, storage)
    if (!fileKey) return undefined
    const filePath = storage.getPath(fileKey)
    // A song may have hundreds of samples, and to look into each takes longer than all the rest.
    const { shape } = await this.getMetadata(key, scope)
    if (shape !== undefined) return describe(filePath, audioShape.read(shape))
    const file = await storage.read(fileKey)
    if (!file) return undefined
    const blob = await readBlob(filePath, file)
    await this.setMetadata(key, { shape: audioShape.write(blob) }, scope)
    return blob
  }

  /** Other pages add to the files of a project, and take from them. */
  private async readChangingFile(key: StorageKey): Promise<FileAudioBlob | undefined> {
    const storage = this.getFileStorage('project')
    const open = async () => {
      const fileKey = await findStorageKeyFromKeyWithoutFormat(key, storage)
      const file = fileKey && (await storage.read(fileKey))
      // One that is just being written is still empty.
      return file && file.size > 0 ? { file, filePath: storage.getPath(fileKey) } : undefined
    }
    // The first try relies on the keys already known. The folder is listed again only if that
    // finds nothing or an empty file, and then there is one more try, so a file that is really
    // absent gives undefined.
    let found = await open()
    if (!found) {
      await storage.lookAgain()
      found = await open()
    }
    if (!found) return undefined
    const { file, filePath } = found
    const { shape, serverId, isWhole } = await this.getMetadata(key, 'project')
    const blob =
      shape === undefined ? await readBlob(filePath, file) : describe(filePath, audioShape.read(shape))
    // What the service has too is fetched again if it is damaged.
    if (serverId !== undefined && isWhole !== true) {
      // A file that fails is not marked, so the next read checks it again. One that passes is
      // marked and not measured a second time.
      if (!(await holds(file, blob))) return undefined
      await this.setMetadata(key, { isWhole: true }, 'project')
    }
    // Only after the check, so that the shape of a damaged file is not noted.
    if (shape === undefined) await this.setMetadata(key, { shape: audioShape.write(blob) }, 'project')
    return blob
  }
}

const toDelivery = ({ key, format, addresses }: SampleAddress) => ({
  key: key.addFileExtension(format),
  addresses,
})

/** In seconds: converters pad, and measure a little differently. */
const durationTolerance = 0.5

/** Whether a file is audio, and as long as it should be. */
async function holds(file: Blob, { duration }: AudioBlob): Promise<boolean> {
  // The tolerance grows with the length: for 60 seconds it is 0.5 + 0.6 = 1.1, so 61 seconds pass
  // and 58.8 do not. A header that can't be read means false, not an error.
  try {
    const found = await AudioFileHeader.read(file)
    return Math.abs(found.duration - duration) < durationTolerance + duration / 100
  } catch {
    return false
  }
}

/** There may be thousands of files, so they are not searched. */
async function findStorageKeyFromKeyWithoutFormat(
  key: StorageKey,
  storage: FileStorage,
): Promise<StorageKey | undefined> {
  // Each format costs one look into the map. If a key is stored in several formats, the first in
  // the order of `AudioFileFormat.all` is taken.
  const keys = await storage.readKeys()
  return AudioFileFormat.all
    .map((format) => key.addFileExtension(format))
    .find((fileKey) => keys.has(String(fileKey)))
}

/**
 * One measure other than 0 is enough. With all four at 0 nothing is known yet, and
 * `storeAudioBytes` reads the header instead.
 */
const hasShape = ({ duration, frames, sampleRate, numberOfChannels }: AudioBlob): boolean =>
  [duration, frames, sampleRate, numberOfChannels].some((value) => value !== 0)

/**
 * Takes over just these fields, so that the format a header also brings does not get into the
 * blob.
 */
const describe = (filePath: string, shape: AudioShape): FileAudioBlob => {
  const { duration, frames, sampleRate, numberOfChannels } = shape
  return new FileAudioBlob({ filePath, duration, frames, sampleRate, numberOfChannels })
}

const readBlob = async (filePath: string, file: Blob): Promise<FileAudioBlob> =>
  describe(filePath, await AudioFileHeader.read(file))

async function toFormat(
  file: Blob,
  storedFormat: AudioFileFormat,
  wantedFormat: AudioFileFormat,
  key: StorageKey,
): Promise<Blob> {
  // Corrected by the header as soon as that is read, since the extension may not match the
  // content. If the header can't be read, the extension decides the media type; if only the
  // conversion fails, the header does.
  let format = storedFormat
  try {
    format = (await AudioFileHeader.read(file)).format
    // Without `await`, a failed conversion would leave the function as a rejection and pass by the
    // `catch`.
    if (format !== wantedFormat) return await convertAudio(file, wantedFormat)
  } catch (error) {
    logger.warn(
      `Could not decode audio blob at ${key} for transcoding, returning raw bytes in non-desired format`,
      error,
    )
  }
  // The slice spans the whole file: the bytes stay the same, and only the media type is set.
  return file.slice(0, file.size, AudioFileFormat.toMediaType(format))
}
