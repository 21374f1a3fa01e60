import { Slice } from '@quavella/freedux/Slice'
import type { FindKeysInReach } from '../audio/notes/KeysInReach.ts'
import type { ContentClients } from '../resources/ContentClients.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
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

  constructor(clients: ContentClients, loader: ResourceLoaderService, findKeysInReach: FindKeysInReach) {
    super()
    const files = new InstrumentFiles(clients.downloads)
    this.services = [
      files,
      new KeyMapResourceService(loader, files),
      new SampleAudioResourceService(clients, loader, files, findKeysInReach),
    ]
  }
}
