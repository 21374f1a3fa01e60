import type { Controller } from '@quavella/freedux/Slice'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import type { ContentClients } from '../resources/ContentClients.ts'
import { RegionContentSlice } from '../resources/RegionContentSlice.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { AudioFileImportController } from './AudioFileImportController.ts'
import { audioContent } from './audioContent.ts'
import { type AddLoop, UserAudio } from './UserAudio.ts'

/** What people record and import into the open project, and the audio of its loops. */
export class UserAudioDataSlice extends RegionContentSlice<AudioData, AudioRegion> {
  override readonly controllers: readonly Controller[]

  constructor(clients: ContentClients, loader: ResourceLoaderService, addLoop: AddLoop) {
    const countRegions = (id: string) =>
      loader.project.audioRegions.filter(({ audioData }) => audioData.id === id).length
    const audio = new UserAudio(clients, addLoop, countRegions)
    super(audioContent, loader, { download: audio, upload: audio })
    this.controllers = [new AudioFileImportController(loader)]
  }
}
