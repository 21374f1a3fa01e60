import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { NotFoundException } from '@quavella/qapirequest/ApiException'
import { Origins } from '@quavella/qapirequest/Origins'
import type { IoDownloadClient } from '@quavella/qv_api_client/content/IoDownloadClient'
import { InstrumentsState } from '../instruments/InstrumentsSlice.ts'

interface Places {
  /** Below the static origin. */
  readonly published: string
  /** Below the service's own. */
  readonly own: string
}

/** Fetches files of sampled instruments. The static host has those of published ones, and is asked first. */
export class InstrumentFiles implements Service {
  private readonly downloads: IoDownloadClient
  private store!: BaseStore
  /** Published, but not on the static host. */
  private readonly missingIds = new Set<string>()

  constructor(downloads: IoDownloadClient) {
    this.downloads = downloads
  }

  async init(store: BaseStore): Promise<void> {
    this.store = store
  }

  async dispose(): Promise<void> {}

  /** Where a file may be, in the order in which to ask. */
  addressesOf(instrumentId: string, { published, own }: Places): readonly string[] {
    const isPublished = this.store.get(InstrumentsState).isPublished(instrumentId)
    const atService = Origins.web + own
    return isPublished && !this.missingIds.has(instrumentId)
      ? [Origins.static + published, atService]
      : [atService]
  }

  async download<Type extends 'text' | 'bytes'>(
    type: Type,
    instrumentId: string,
    places: Places,
    signal: AbortSignal,
  ) {
    const [first = '', second] = this.addressesOf(instrumentId, places)
    if (second !== undefined) {
      try {
        return await this.downloads.download(type, first, { cancelToken: signal })
      } catch (error) {
        signal.throwIfAborted()
        if (error instanceof NotFoundException) this.missingIds.add(instrumentId)
      }
    }
    return this.downloads.download(type, second ?? first, { cancelToken: signal })
  }
}
