import { Slice } from '@quavella/freedux/Slice'
import type { LoopApi } from '@quavella/qv_api_client/catalogues/LoopApi'
import { catalogueInterpreter, PrivateViewsInvariant } from '../catalogues/catalogueState.ts'
import type { ContentClients } from '../resources/ContentClients.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { LoopsController } from './LoopsController.ts'
import { LoopsService } from './LoopsService.ts'
import { AddLoops, LoopsState } from './LoopsState.ts'

/** The loops of the catalogue and the user's own, and the way from there into a song. */
export class LoopsSlice extends Slice {
  readonly service: LoopsService
  override readonly subStates = [LoopsState.empty]
  override readonly interpreters = [catalogueInterpreter(LoopsState, AddLoops)]
  override readonly invariants = [new PrivateViewsInvariant(LoopsState)]
  override readonly services
  override readonly controllers

  constructor(api: LoopApi, clients: ContentClients, loader: ResourceLoaderService) {
    super()
    this.service = new LoopsService(api, clients)
    this.services = [this.service]
    this.controllers = [new LoopsController(api, clients, loader, this.service)]
  }
}
