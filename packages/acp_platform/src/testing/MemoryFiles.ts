import type { StorageKey } from '@quavella/acp/storage/StorageApi'
import type { StorageManagerFactory, StorageScope } from '@quavella/acp/storage/StorageManager'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { KorvaneStorageManager } from '../storage/KorvaneStorageManager.ts'

class MemoryFileStorage extends MemoryStorage<Blob> {
  getPath(key: StorageKey): string {
    return String(key)
  }

  async readKeys(): Promise<ReadonlyMap<string, unknown>> {
    return this.texts
  }

  async lookAgain(): Promise<void> {}
}

/** The files of a device for tests that run without a browser. Nothing there encodes Ogg. */
export class MemoryFiles implements StorageManagerFactory {
  /** By project, or by what they are for. */
  private readonly files: Map<string, Map<string, Blob>>
  private readonly storages = new Map<string, MemoryFileStorage>()
  private readonly managers = new Map<string, KorvaneStorageManager>()

  constructor(files = new Map<string, Map<string, Blob>>()) {
    this.files = files
  }

  /** The same files as a new run of the app finds them. */
  reopen(): MemoryFiles {
    return new MemoryFiles(this.files)
  }

  getProjectStorageManager(projectId: string): KorvaneStorageManager {
    const manager =
      this.managers.get(projectId) ?? new KorvaneStorageManager((scope) => this.open(scope, projectId))
    this.managers.set(projectId, manager)
    return manager
  }

  private open(scope: StorageScope, projectId: string): MemoryFileStorage {
    const name = scope === 'project' ? projectId : scope
    const files = this.files.get(name) ?? new Map()
    this.files.set(name, files)
    const storage = this.storages.get(name) ?? new MemoryFileStorage(files)
    this.storages.set(name, storage)
    return storage
  }
}
