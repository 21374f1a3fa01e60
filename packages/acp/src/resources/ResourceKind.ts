import type { Command } from '@quavella/freedux/Command'
import type { PersistLevel } from '@quavella/freedux/StoreHistoryManager'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import type { Codec } from '@quavella/qutils/codecs'
import type { TaskRetry } from '@quavella/qutils/TaskRetry'
import type { StorageManager } from '../storage/StorageManager.ts'
import type { ResourceType } from './ResourcesState.ts'

/** One resource on its way, and what it takes along. */
export interface Transfer<Resource> {
  readonly resource: Resource
  readonly projectId: string
  /** The files of that project, also when another one has been opened since. */
  readonly storage: StorageManager
  /** Ends the transfer's requests. Call its `throwIfAborted` between two steps. */
  readonly signal: AbortSignal
  /** Takes the part that has been sent, from 0 to 1. */
  readonly onProgress: (ratio: number) => void
}

/** How resources are written on the device until the service has them. */
export interface KeptForm<Resource> {
  /** Of the kind, for all time. */
  readonly name: string
  readonly codec: Codec<Resource>
}

/** What all resources of one kind have in common. `DownloadKind` and `UploadKind` say how they travel. */
export interface ResourceKind<Resource extends LoadableResource> {
  readonly type: ResourceType<Resource>
  /** For what users make. Files may lie beside it, for `readFromStorage` to find. */
  readonly keptForm?: KeptForm<Resource>
  /** Puts a resource into every place of the open project that refers to it, be it loaded, failed or uploaded. */
  toCommand(resource: Resource): Command<unknown>
  /** The copy among the files of this device, if there is one. */
  readFromStorage?(transfer: Transfer<Resource>): Promise<Resource | undefined>
}

export interface DownloadKind<Resource extends LoadableResource> extends ResourceKind<Resource> {
  readonly downloadRetry: TaskRetry
  /** How many are fetched at a time: few of large files, so that others get through; 12 unless given. */
  readonly downloadsAtOnce?: number
  /** "persist" when others must learn of what was loaded here; else "local". */
  readonly loadedLevel?: PersistLevel
  /** Whether it still has to be fetched; unless given, until it is loaded. */
  isMissing?(resource: Resource): boolean
  /** The copies of as many as can be found in one look. Those of the others are still read, one by one. */
  findInStorage?(
    resources: readonly Resource[],
    storage: StorageManager,
  ): Promise<readonly (Resource | undefined)[]>
  /** From the service; also keeps a copy on this device, if that is worth it. */
  download(transfer: Transfer<Resource>): Promise<Resource>
  /** Whether the service has something else in its place, which would come again whenever somebody misses it. */
  isDamaged?(resource: Resource): boolean
  /** What takes the place of a resource that could not be had. */
  markFailed(resource: Resource): Resource
}

export interface UploadKind<Resource extends LoadableResource> extends ResourceKind<Resource> {
  readonly uploadRetry: TaskRetry
  /** Others need it to bring edits together, also when the project has something else in its place by then. */
  readonly isPartOfHistory?: boolean
  /** Puts among the files of this device what the kept form has no place for, before that is written. */
  writeToStorage?(transfer: Transfer<Resource>): Promise<void>
  /** Gives the resource as the service has it now: no longer dirty. */
  upload(transfer: Transfer<Resource>): Promise<Resource>
}
