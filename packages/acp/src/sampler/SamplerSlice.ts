/*
 * Assembles the sampler's part of the app: the interpreter that puts loaded samples into tracks,
 * the invariant registered beside it, and the services that take the content clients, the resource
 * loader and the state of the hands.
 */
import { Slice } from '@quavella/freedux/Slice'
import type { ContentClients } from '../resources/ContentClients.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import type { Hands } from './Hands.ts'
import { hydrateSamplerResourcesInvariant } from './HydrateSamplerResourcesInvariant.ts'
import { InstrumentFiles } from './InstrumentFiles.ts'
import { KeyMapResourceService } from './KeyMapResourceService.ts'
import { SampleAudioResourceService } from './SampleAudioResourceService.ts'
import { samplerInterpreter } from './SamplerInterpreter.ts'

/** Lets the sampled instruments of the open project sound. */
export class SamplerSlice extends Slice {
  override readonly interpreters = [samplerInterpreter]
  override readonly invariants = [hydrateSamplerResourcesInvariant]
  override readonly services

  constructor(clients: ContentClients, loader: ResourceLoaderService, hands: Hands) {
    super()
    // One instance serves as a service of its own and is passed to both resource services, so all
    // three work with the same files.
    const files = new InstrumentFiles(clients.downloads)
    this.services = [
      files,
      new KeyMapResourceService(loader, files, hands),
      new SampleAudioResourceService(clients, loader, files, hands),
    ]
  }
}
