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

  async download<Type extends 'text' | 'bytes'>(
    type: Type,
    instrumentId: string,
    { published, own }: Places,
    signal: AbortSignal,
  ) {
    const catalogue = this.store.rootStateStream.value.get(InstrumentsState)
    if (catalogue.isPublished(instrumentId) && !this.missingIds.has(instrumentId)) {
      try {
        return await this.downloads.download(type, Origins.static + published, { cancelToken: signal })
      } catch (error) {
        signal.throwIfAborted()
        if (error instanceof NotFoundException) this.missingIds.add(instrumentId)
      }
    }
    return this.downloads.download(type, Origins.web + own, { cancelToken: signal })
  }
}
