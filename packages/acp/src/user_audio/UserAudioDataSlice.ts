import type { Controller } from '@quavella/freedux/Slice'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import type { ContentClients } from '../resources/ContentClients.ts'
import { RegionContentSlice } from '../resources/RegionContentSlice.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { AudioFileImportController } from './AudioFileImportController.ts'
import { audioContent } from './audioContent.ts'
import { UserAudio } from './UserAudio.ts'

/** What people record and import into the open project. */
export class UserAudioDataSlice extends RegionContentSlice<AudioData, AudioRegion> {
  override readonly controllers: readonly Controller[]

  constructor(clients: ContentClients, loader: ResourceLoaderService) {
    const countRegions = (id: string) =>
      loader.project.audioRegions.filter(({ audioData }) => audioData.id === id).length
    const audio = new UserAudio(clients, countRegions)
    super(audioContent, loader, { download: audio, upload: audio })
    this.controllers = [new AudioFileImportController(loader)]
  }
}
