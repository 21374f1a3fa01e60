import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import { valueData } from '@quavella/qutils/data'
import type { Stem1 } from '@quavella/qv_api_client/content/StemApi'
import { StorageKey } from '../storage/StorageApi.ts'

/** A track in one of its states: the checksum is that of everything it sounds like. */
interface TrackVersion {
  readonly trackId: string
  readonly checksum: string
}

/** The place of the rendered track among the files of the project. */
export const keyOf = (projectId: string, { trackId, checksum }: TrackVersion): StorageKey =>
  new StorageKey('stem', projectId, trackId, checksum)

/** A track that was rendered here, for devices that lack its plug-ins. */
export class StemResource
  extends valueData<TrackVersion & { stem?: Stem1 | undefined }>()
  implements LoadableResource
{
  get id(): string {
    return `${this.trackId}:${this.checksum}`
  }

  get isLoaded(): boolean {
    return true
  }

  get isDirty(): boolean {
    return this.stem === undefined
  }
}

/** A track that was rendered elsewhere, for this device. */
export class StemAudioResource
  extends valueData<TrackVersion & { audioData?: AudioData; startBeat?: number; loadFailed: boolean }>()
  implements LoadableResource
{
  get id(): string {
    return `stem-audio:${this.trackId}:${this.checksum}`
  }

  get isLoaded(): boolean {
    return this.audioData !== undefined
  }

  get isDirty(): boolean {
    return false
  }
}
