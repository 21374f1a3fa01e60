import type { Controller } from '@quavella/freedux/Slice'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import type { AudioFileFormat } from '../storage/AudioFileFormat.ts'
import { keyOf } from './audioFiles.ts'

/** Takes audio files of the user into the open project. */
export class AudioFileImportController implements Controller {
  private readonly loader: ResourceLoaderService

  constructor(loader: ResourceLoaderService) {
    this.loader = loader
  }

  async init(): Promise<void> {}

  async dispose(): Promise<void> {}

  /** New content for a region; the same file makes other content each time. */
  async importAudioFile(bytes: Blob, format: AudioFileFormat): Promise<AudioData> {
    const id = createUuid()
    const storage = this.loader.getStorage(this.loader.project.id)
    return new AudioData({ id, blob: await storage.storeAudioBytes(bytes, format, keyOf({ id })) })
  }

  /** For content that has come to no region. */
  async discard(audio: AudioData, format: AudioFileFormat, projectId: string): Promise<void> {
    const storage = this.loader.getStorage(projectId)
    await storage.getFileStorage('project').delete(keyOf(audio).addFileExtension(format))
  }
}
