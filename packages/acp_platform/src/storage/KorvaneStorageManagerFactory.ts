import type { StorageManagerFactory, StorageScope } from '@quavella/acp/storage/StorageManager'
import { BrowserProjectFiles } from './BrowserProjectFiles.ts'
import { Deliveries } from './Deliveries.ts'
import { instrumentFolder, KorvaneIoFileStorage } from './KorvaneIoFileStorage.ts'
import { KorvaneStorageManager } from './KorvaneStorageManager.ts'
import { openSessionStorage } from './openSessionStorage.ts'
import { StoredResourceMetadataRegistry } from './StoredResourceMetadataRegistry.ts'

/** Gives each project the manager of its files, all in the browser's private file system. */
export class KorvaneStorageManagerFactory implements StorageManagerFactory {
  readonly projectFiles = new BrowserProjectFiles()
  readonly instrumentStorage = new KorvaneIoFileStorage(instrumentFolder, () => this.projectFiles.makeRoom())
  private readonly deliveries = new Deliveries(this.instrumentStorage)
  private readonly sessionStorage = openSessionStorage()
  private readonly managers = new Map<string, KorvaneStorageManager>()

  constructor() {
    // Otherwise the browser deletes the files when it runs short of space.
    void navigator.storage.persist()
    document.addEventListener('visibilitychange', () => {
      if (document.hidden) StoredResourceMetadataRegistry.hurry()
    })
  }

  getProjectStorageManager(projectId: string): KorvaneStorageManager {
    const known = this.managers.get(projectId)
    if (known) return known
    const manager = this.createManager(projectId)
    this.managers.set(projectId, manager)
    return manager
  }

  private createManager(projectId: string): KorvaneStorageManager {
    return new KorvaneStorageManager((scope: StorageScope) => {
      if (scope === 'instrument') return this.instrumentStorage
      if (scope === 'session') return this.sessionStorage
      // Only here: before a project is open its id is empty, and names no folder.
      return this.projectFiles.storageOf(projectId)
    }, this.deliveries)
  }
}
