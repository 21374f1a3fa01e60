import type { Controller } from '@quavella/freedux/Slice'
import type { LatestValueStream } from '@quavella/freedux/StateStream'
import { type AudioBlob, BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { lastValueFrom, map, type Observable, toArray } from 'rxjs'
import type { AudioBlobPreviewData, KorvaneAudioApi } from '../state/KorvaneAudioApi.ts'
import type { ProjectMixdownEvent } from '../state/ProjectMixdownEvent.ts'
import type { ProjectMixdownOptions } from '../state/ProjectMixdownOptions.ts'
import type { TransportState } from '../state/TransportState.ts'

interface StoreAudioStreamOptions {
  /** The name under which the audio is kept. */
  readonly resourceId: string
  /** The project in whose files it is kept. */
  readonly projectId: string
  readonly sampleRate: number
}

/** Keeps audio among the files of a project. */
export type SaveAudioBlob = (blob: AudioBlob, resourceId: string, projectId: string) => Promise<AudioBlob>

/** Sound beside the open project's own playback: previews and mixdowns. */
export class AudioPreviewController implements Controller {
  private readonly api: KorvaneAudioApi
  private readonly saveAudioBlob: SaveAudioBlob

  constructor(api: KorvaneAudioApi, saveAudioBlob: SaveAudioBlob) {
    this.api = api
    this.saveAudioBlob = saveAudioBlob
  }

  async init(): Promise<void> {}

  async dispose(): Promise<void> {}

  /** Ready once the preview plays; an id that is playing is refused. */
  startPreview(preview: AudioBlobPreviewData): Promise<LatestValueStream<TransportState>> {
    return this.api.previewStart(preview)
  }

  stopPreview(id: string): Promise<void> {
    return this.api.previewStop(id)
  }

  renderProjectMixdown(options: ProjectMixdownOptions): Observable<ProjectMixdownEvent> {
    return this.api.renderProjectMixdown(options)
  }

  /** Joins the chunks, each with one array for each channel, and keeps them. A chunk that fails keeps nothing. */
  async storeAudioStream(
    { resourceId, projectId, sampleRate }: StoreAudioStreamOptions,
    chunks: Observable<readonly Float32Array[]>,
  ): Promise<AudioBlob> {
    const blobs = chunks.pipe(
      map((channels) => new BufferAudioBlob(channels, sampleRate)),
      toArray(),
    )
    return this.saveAudioBlob(BufferAudioBlob.join(await lastValueFrom(blobs)), resourceId, projectId)
  }
}
