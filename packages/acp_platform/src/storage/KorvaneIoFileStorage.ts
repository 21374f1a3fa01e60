import { isDeviceFull, type StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'
import { discard } from '@quavella/engine/audio/discard'
import { ignored } from '@quavella/qutils/promises'
import { isMissing, openFileSystem, openStoredFile } from '../openStoredFile.ts'
import { writeInWorker } from './writeInWorker.ts'

/** Texts may hold anything; a folder can't be in the way of a file, since there is only one level of either. */
export const toName = (key: StorageKey): string => encodeURIComponent(String(key))

/** On a full device, Chromium now and then names another reason when more is written at once. */
const pieceBytes = 2 ** 20

/** The files that all projects share. */
export const instrumentFolder = new StorageKey('instruments')

/** Files in one folder of the browser's private file system. */
export class KorvaneIoFileStorage implements StorageApi<Blob> {
  private readonly folderName: string
  private readonly makeRoom: () => Promise<boolean>
  private folder: Promise<FileSystemDirectoryHandle> | undefined
  private keys: Promise<Map<string, StorageKey>> | undefined
  private looking: Promise<void> | undefined

  /** `makeRoom` answers whether it has deleted anything. */
  constructor(root: StorageKey, makeRoom = async () => false) {
    this.folderName = toName(root)
    this.makeRoom = makeRoom
  }

  /** For `openStoredFile`. */
  getPath(key: StorageKey): string {
    return `${this.folderName}/${toName(key)}`
  }

  /** Makes the file when there is none. */
  async getHandle(key: StorageKey): Promise<FileSystemFileHandle> {
    const open = async () => (await this.openFolder()).getFileHandle(toName(key), { create: true })
    return open().catch((error) => {
      if (!isMissing(error)) throw error
      // Another page has deleted the folder.
      this.folder = undefined
      return open()
    })
  }

  /** By their texts. */
  readKeys(): Promise<Map<string, StorageKey>> {
    this.keys ??= this.listFolder().catch((error) => {
      this.keys = undefined
      throw error
    })
    return this.keys
  }

  /** Sees what other pages have written and deleted. Those who ask at the same time share one look. */
  async lookAgain(): Promise<void> {
    this.looking ??= this.listFolder()
      .then((keys) => {
        this.keys = Promise.resolve(keys)
      })
      .finally(() => {
        this.looking = undefined
      })
    await this.looking
  }

  /** Another thread has written the file. */
  async note(key: StorageKey): Promise<void> {
    const keys = await this.readKeys()
    keys.set(String(key), key)
  }

  read(key: StorageKey): Promise<Blob | undefined> {
    return openStoredFile(this.getPath(key))
  }

  /** Replaces the file as a whole, or leaves it as it was. */
  async write(key: StorageKey, value: Blob): Promise<void> {
    for (;;) {
      try {
        return await this.tryToWrite(key, value)
      } catch (error) {
        if (!isDeviceFull(error) || !(await this.makeRoom())) throw error
      }
    }
  }

  private async tryToWrite(key: StorageKey, value: Blob): Promise<void> {
    const keys = await this.readKeys()
    const file = await this.getHandle(key)
    const folder = await this.openFolder()
    try {
      // Safari has it since version 26.
      if ('createWritable' in file) await fill(await file.createWritable(), value)
      else await writeInWorker({ folderName: this.folderName, fileName: toName(key), value })
    } catch (error) {
      // Only to be written, the file has been created empty.
      if (!keys.has(String(key))) await ignored(folder.removeEntry(file.name))
      throw error
    }
    // Somebody may have looked again meanwhile.
    const present = await this.readKeys()
    present.set(String(key), key)
  }

  async delete(key: StorageKey): Promise<void> {
    const keys = await this.readKeys()
    const folder = await this.findFolder()
    await folder?.removeEntry(toName(key)).catch((error) => {
      if (!isMissing(error)) throw error
    })
    keys.delete(String(key))
  }

  /** The folder goes, unless something is in it. */
  async deleteFolder(): Promise<void> {
    const root = await openFileSystem()
    this.folder = undefined
    this.keys = undefined
    await ignored(root.removeEntry(this.folderName))
  }

  async listKeys(): Promise<readonly StorageKey[]> {
    return [...(await this.readKeys()).values()]
  }

  private async listFolder(): Promise<Map<string, StorageKey>> {
    const folder = await this.findFolder()
    const keys = new Map<string, StorageKey>()
    for await (const name of folder?.keys() ?? []) {
      const key = StorageKey.parse(decodeURIComponent(name))
      if (key) keys.set(String(key), key)
    }
    return keys
  }

  /** None where nothing finds room. */
  private findFolder(): Promise<FileSystemDirectoryHandle | undefined> {
    return this.openFolder().catch((error) => {
      if (!isDeviceFull(error)) throw error
      return undefined
    })
  }

  private openFolder(): Promise<FileSystemDirectoryHandle> {
    this.folder ??= this.createFolder().catch((error) => {
      this.folder = undefined
      throw error
    })
    return this.folder
  }

  private async createFolder(): Promise<FileSystemDirectoryHandle> {
    const root = await openFileSystem()
    return root.getDirectoryHandle(this.folderName, { create: true })
  }
}

async function fill(content: FileSystemWritableFileStream, value: Blob): Promise<void> {
  try {
    for (let start = 0; start < value.size; start += pieceBytes) {
      const piece = new Uint8Array(await value.slice(start, start + pieceBytes).arrayBuffer())
      await content.write(piece)
      discard(piece)
    }
    await content.close()
  } catch (error) {
    await ignored(content.abort())
    throw error
  }
}
