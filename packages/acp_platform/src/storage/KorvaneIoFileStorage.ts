import { type StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'
import { ignored } from '@quavella/qutils/promises'
import { isMissing, openStoredFile } from '../openStoredFile.ts'

/** Texts may hold anything; a folder can't be in the way of a file, since there is only one level of either. */
export const toName = (key: StorageKey): string => encodeURIComponent(String(key))

/** Files in one folder of the browser's private file system. */
export class KorvaneIoFileStorage implements StorageApi<Blob> {
  private readonly folderName: string
  private folder: Promise<FileSystemDirectoryHandle> | undefined
  private keys: Promise<Map<string, StorageKey>> | undefined

  constructor(root: StorageKey) {
    this.folderName = toName(root)
  }

  /** For `openStoredFile`. */
  getPath(key: StorageKey): string {
    return `${this.folderName}/${toName(key)}`
  }

  /** Makes the file when there is none. */
  async getHandle(key: StorageKey): Promise<FileSystemFileHandle> {
    const folder = await this.openFolder()
    return folder.getFileHandle(toName(key), { create: true })
  }

  async has(key: StorageKey): Promise<boolean> {
    return (await this.readKeys()).has(String(key))
  }

  read(key: StorageKey): Promise<File | undefined> {
    return openStoredFile(this.getPath(key))
  }

  /** Replaces the file as a whole, or leaves it as it was. */
  async write(key: StorageKey, value: Blob): Promise<void> {
    const keys = await this.readKeys()
    const folder = await this.openFolder()
    const file = await this.getHandle(key)
    const content = await file.createWritable()
    try {
      await content.write(value)
      await content.close()
    } catch (error) {
      await ignored(content.abort())
      // Only to be written, the file has been created empty.
      if (!keys.has(String(key))) await ignored(folder.removeEntry(file.name))
      throw error
    }
    keys.set(String(key), key)
  }

  async delete(key: StorageKey): Promise<void> {
    const keys = await this.readKeys()
    const folder = await this.openFolder()
    await folder.removeEntry(toName(key)).catch((error) => {
      if (!isMissing(error)) throw error
    })
    keys.delete(String(key))
  }

  async listKeys(): Promise<readonly StorageKey[]> {
    return [...(await this.readKeys()).values()]
  }

  private readKeys(): Promise<Map<string, StorageKey>> {
    this.keys ??= this.listFolder().catch((error) => {
      this.keys = undefined
      throw error
    })
    return this.keys
  }

  private async listFolder(): Promise<Map<string, StorageKey>> {
    const folder = await this.openFolder()
    const keys = new Map<string, StorageKey>()
    for await (const name of folder.keys()) {
      const key = StorageKey.parse(decodeURIComponent(name))
      if (key) keys.set(String(key), key)
    }
    return keys
  }

  private openFolder(): Promise<FileSystemDirectoryHandle> {
    this.folder ??= this.createFolder().catch((error) => {
      this.folder = undefined
      throw error
    })
    return this.folder
  }

  private async createFolder(): Promise<FileSystemDirectoryHandle> {
    const root = await navigator.storage.getDirectory()
    return root.getDirectoryHandle(this.folderName, { create: true })
  }
}
