import { Slice } from '@quavella/freedux/Slice'
import type { ContentClients } from '../resources/ContentClients.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { StemDownloadService } from './StemDownloadService.ts'
import { StemResourceService } from './StemResourceService.ts'

/** Rendered tracks, so that a song sounds whole on devices that lack some of its plug-ins. */
export class StemsSlice extends Slice {
  override readonly services

  constructor(clients: ContentClients, loader: ResourceLoaderService) {
    super()
    this.services = [new StemResourceService(clients, loader), new StemDownloadService(clients, loader)]
  }
}
