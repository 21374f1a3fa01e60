import { valueData } from '@quavella/qutils/data'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { Ancestor } from './Ancestor.ts'
import { type AudioBlob, NonLoadedAudioBlob } from './AudioBlob.ts'
import type { LoadableResource } from './LoadableResource.ts'
import type { Origin } from './Origin.ts'

/** A piece of recorded, imported or rendered audio. */
export class AudioData
  extends valueData<{
    id: string
    /** Its name on the service, once uploaded. */
    serverId?: string | undefined
    blob: AudioBlob
    ancestor?: Ancestor | undefined
    origin?: Origin | undefined
  }>()
  implements LoadableResource
{
  static unloaded(id: string, serverId?: string, ancestor?: Ancestor, origin?: Origin): AudioData {
    return new AudioData({ id, serverId, blob: NonLoadedAudioBlob.unknown, ancestor, origin })
  }

  get isLoaded(): boolean {
    return !(this.blob instanceof NonLoadedAudioBlob)
  }

  get isLoading(): boolean {
    return !this.isLoaded && !this.failedLoading
  }

  get failedLoading(): boolean {
    return this.blob instanceof NonLoadedAudioBlob && this.blob.failedLoading
  }

  get isDirty(): boolean {
    return this.serverId === undefined && this.isLoaded
  }

  /** In seconds; 0 also for audio of a stored project that isn't loaded yet. */
  get duration(): number {
    return this.blob.duration
  }

  /** New content made from this one: another id, and nothing on the service yet. */
  derive(blob: AudioBlob): AudioData {
    return this.copy({ id: createUuid(), serverId: undefined, blob })
  }

  setServerId(serverId: string): AudioData {
    return serverId === this.serverId ? this : this.copy({ serverId })
  }
}
