import { type StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'
import { Logger } from '@quavella/qlogger/Logger'
import { object } from '@quavella/qutils/codecs'
import { encodeJson, type JsonObject } from '@quavella/qutils/json'

const logger = new Logger('StoredResourceMetadataRegistry', { scope: 'ACP' })
const fileKey = new StorageKey('.storage_metadata.json')
const millisecondsToWrite = 5000

/** Those with changes that are not on their way to the storage. */
const changed = new Set<StoredResourceMetadataRegistry>()

/** What the device knows about the files of one storage, kept in a file among them. */
export class StoredResourceMetadataRegistry {
  private static readonly registries = new WeakMap<
    StorageApi<Blob>,
    Promise<StoredResourceMetadataRegistry>
  >()
  private static readonly opened = new WeakMap<StorageApi<Blob>, StoredResourceMetadataRegistry>()
  private readonly storage: StorageApi<Blob>
  /** By the text form of each file's key without extension. */
  private readonly entries: Map<string, JsonObject>
  private timer: ReturnType<typeof setTimeout> | undefined

  private constructor(storage: StorageApi<Blob>, entries: Map<string, JsonObject>) {
    this.storage = storage
    this.entries = entries
    StoredResourceMetadataRegistry.opened.set(storage, this)
  }

  /** The same registry for each request. A file that can't be read counts as empty. */
  static getOrCreate(storage: StorageApi<Blob>): Promise<StoredResourceMetadataRegistry> {
    let registry = StoredResourceMetadataRegistry.registries.get(storage)
    if (!registry) {
      registry = oneByOne(() => readEntries(storage)).then(
        (entries) => new StoredResourceMetadataRegistry(storage, entries),
      )
      StoredResourceMetadataRegistry.registries.set(storage, registry)
    }
    return registry
  }

  /** What can be known without waiting for a page that is just writing. */
  static async peek(storage: StorageApi<Blob>): Promise<ReadonlyMap<string, JsonObject>> {
    const own = StoredResourceMetadataRegistry.opened.get(storage)?.entries ?? []
    return new Map([...(await readEntries(storage)), ...own])
  }

  /** The files are gone. */
  static forget(storage: StorageApi<Blob>): void {
    const registry = StoredResourceMetadataRegistry.registries.get(storage)
    StoredResourceMetadataRegistry.registries.delete(storage)
    StoredResourceMetadataRegistry.opened.delete(storage)
    void registry?.then((known) => {
      clearTimeout(known.timer)
      changed.delete(known)
    })
  }

  /** Writes at once what waits: a page that is hidden may never come back. */
  static hurry(): void {
    for (const registry of changed) registry.write()
  }

  getMetadata(key: StorageKey): JsonObject {
    return this.entries.get(String(key)) ?? {}
  }

  /** Fields that are there already stay. Many changes in a short time are written once. */
  setMetadata(key: StorageKey, metadata: JsonObject): void {
    this.entries.set(String(key), { ...this.getMetadata(key), ...metadata })
    this.writeLater()
  }

  private writeLater(): void {
    changed.add(this)
    this.timer ??= setTimeout(() => this.write(), millisecondsToWrite)
  }

  private write(): void {
    clearTimeout(this.timer)
    this.timer = undefined
    changed.delete(this)
    void oneByOne(async () => {
      try {
        // Another page may know more by now.
        for (const [key, metadata] of await readEntries(this.storage))
          this.entries.set(key, { ...metadata, ...this.entries.get(key) })
        await this.storage.write(fileKey, new Blob([toBytes(encodeJson(Object.fromEntries(this.entries)))]))
      } catch (error) {
        logger.error('Writing resource metadata to storage failed', error)
        this.writeLater()
      }
    })
  }
}

/** All pages of the browser wait for each other: a file can't be read while it is replaced. */
const oneByOne = <Value>(work: () => Promise<Value>): Promise<Value> =>
  navigator.locks.request('stored resource metadata', work)

async function readEntries(storage: StorageApi<Blob>): Promise<Map<string, JsonObject>> {
  try {
    const file = await storage.read(fileKey)
    const form = file ? object.read(JSON.parse(toText(new Uint8Array(await file.arrayBuffer())))) : {}
    return new Map(Object.entries(form).map(([key, metadata]) => [key, object.read(metadata)]))
  } catch (error) {
    logger.warn('What was known about stored files is lost', error)
    return new Map()
  }
}

/** One byte for each character; those that have no room in it are escaped. */
const toBytes = (json: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(
    json.replace(/[^\0-\xff]/g, (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`),
    (character) => character.charCodeAt(0),
  )

const toText = (bytes: Uint8Array): string => Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')
