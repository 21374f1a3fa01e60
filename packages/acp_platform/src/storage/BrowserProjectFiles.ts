import { StorageKey } from '@quavella/acp/storage/StorageApi'
import type { ProjectFiles } from '@quavella/acp/storage/StorageManager'
import { Logger } from '@quavella/qlogger/Logger'
import { ignored } from '@quavella/qutils/promises'
import { openFileSystem } from '../openStoredFile.ts'
import { KorvaneIoFileStorage, toName } from './KorvaneIoFileStorage.ts'
import { StoredResourceMetadataRegistry } from './StoredResourceMetadataRegistry.ts'

const logger = new Logger('BrowserProjectFiles', { scope: 'ACP' })
const parent = 'projects'
/** Tells when the project was opened last, in milliseconds. */
const openedKey = new StorageKey('.opened')
/** In milliseconds: so long nobody looks again for room where there was none. */
const lookAgainAfter = 30_000

const rootOf = (projectId: string) => new StorageKey(parent, projectId)

/** The files of each project. When the device is full, old ones that the service has too make room. */
export class BrowserProjectFiles implements ProjectFiles {
  private readonly storages = new Map<string, KorvaneIoFileStorage>()
  private openId = ''
  private close = () => {}
  private making: Promise<boolean> | undefined
  private nothingUntil = 0

  storageOf(projectId: string): KorvaneIoFileStorage {
    const storage =
      this.storages.get(projectId) ?? new KorvaneIoFileStorage(rootOf(projectId), () => this.makeRoom())
    this.storages.set(projectId, storage)
    return storage
  }

  open(projectId: string): void {
    if (projectId === this.openId) return
    this.close()
    this.openId = projectId
    if (projectId === '') return
    const { promise, resolve } = Promise.withResolvers<void>()
    this.close = resolve
    // The browser gives the lock free when the page has gone, however it went.
    void navigator.locks.request(toName(rootOf(projectId)), { mode: 'shared' }, () => promise)
    void ignored(this.storageOf(projectId).write(openedKey, new Blob([`${Date.now()}`])))
  }

  async keepOnly(projectIds: ReadonlySet<string>): Promise<void> {
    for (const projectId of await findProjects()) {
      if (projectIds.has(projectId)) continue
      await this.unlessOpen(projectId, async (storage) => {
        // What has no extension was sung, and is in no song yet.
        const keys = (await storage.listKeys()).filter((key) => String(key).includes('.'))
        StoredResourceMetadataRegistry.forget(storage)
        for (const key of keys) await storage.delete(key)
        await storage.deleteFolder()
        logger.info(`Deleted ${keys.length} files of project ${projectId}`)
      })
    }
  }

  /** Answers whether anything was deleted. Those who ask at the same time share it. */
  makeRoom(): Promise<boolean> {
    this.making ??= this.deleteOldest()
      .catch((error) => {
        logger.warn('Nothing could be deleted', error)
        return false
      })
      .finally(() => {
        this.making = undefined
      })
    return this.making
  }

  private async deleteOldest(): Promise<boolean> {
    if (Date.now() < this.nothingUntil) return false
    const projects = (await findProjects()).map(async (projectId) => ({
      projectId,
      opened: await readOpened(this.storageOf(projectId)),
    }))
    const oldestFirst = (await Promise.all(projects)).sort((a, b) => a.opened - b.opened)
    for (const { projectId } of oldestFirst) {
      if (await this.unlessOpen(projectId, deleteSent)) return true
    }
    this.nothingUntil = Date.now() + lookAgainAfter
    return false
  }

  private async unlessOpen<Value>(
    projectId: string,
    work: (storage: KorvaneIoFileStorage) => Promise<Value>,
  ): Promise<Value | undefined> {
    // On this page the lock may still be on its way.
    if (projectId === this.openId) return undefined
    return navigator.locks.request(toName(rootOf(projectId)), { ifAvailable: true }, (lock) =>
      lock ? work(this.storageOf(projectId)) : undefined,
    )
  }
}

async function readOpened(storage: KorvaneIoFileStorage): Promise<number> {
  try {
    return Number(await (await storage.read(openedKey))?.text()) || 0
  } catch {
    // Some page is just writing it.
    return Date.now()
  }
}

/** Deletes the audio that the service has too. Answers whether there was any. */
async function deleteSent(storage: KorvaneIoFileStorage): Promise<boolean> {
  await storage.lookAgain()
  const known = await StoredResourceMetadataRegistry.peek(storage)
  const sent = (await storage.listKeys()).filter(
    (key) => known.get(String(key).replace(/\.[^.]*$/, ''))?.serverId !== undefined,
  )
  for (const key of sent) await storage.delete(key)
  return sent.length > 0
}

async function findProjects(): Promise<readonly string[]> {
  const root = await openFileSystem().catch(() => undefined)
  const ids: string[] = []
  for await (const name of root?.keys() ?? []) {
    const [first, id] = decodeURIComponent(name).split('/')
    if (first === parent && id) ids.push(id)
  }
  return ids
}
