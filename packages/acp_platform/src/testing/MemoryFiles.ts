import type { StorageKey } from '@quavella/acp/resources/StorageApi'
import type { StorageManagerFactory, StorageScope } from '@quavella/acp/resources/StorageManager'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { KorvaneStorageManager } from '../storage/KorvaneStorageManager.ts'

class MemoryFileStorage extends MemoryStorage<Blob> {
  getPath(key: StorageKey): string {
    return String(key)
  }
}

/** The files of a device for tests that run without a browser. Nothing there encodes Ogg. */
export class MemoryFiles implements StorageManagerFactory {
  private readonly storages = new Map<string, MemoryFileStorage>()
  private readonly managers = new Map<string, KorvaneStorageManager>()

  getProjectStorageManager(projectId: string): KorvaneStorageManager {
    const manager =
      this.managers.get(projectId) ?? new KorvaneStorageManager((scope) => this.open(scope, projectId))
    this.managers.set(projectId, manager)
    return manager
  }

  private open(scope: StorageScope, projectId: string): MemoryFileStorage {
    const name = scope === 'project' ? projectId : scope
    const storage = this.storages.get(name) ?? new MemoryFileStorage()
    this.storages.set(name, storage)
    return storage
  }
}
