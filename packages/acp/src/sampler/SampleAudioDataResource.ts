import type { KeyMapVersion } from '@quavella/qkeymap/KeyMap'
import { getSampleId } from '@quavella/qkeymap/SampleData'
import { type AudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import { valueData } from '@quavella/qutils/data'

/** One sample of an instrument. Samples only come from the service: devices never send any. */
export class SampleAudioDataResource
  extends valueData<{
    instrumentId: string
    /** Its name in the key map. */
    file: string
    /** Newer key maps name the audio by its id on the service. */
    blobId?: string | undefined
    keyMapVersion: KeyMapVersion
    blob: AudioBlob
    /** Nothing plays it yet: it only has to be on the device. */
    isSpare?: boolean
  }>()
  implements LoadableResource
{
  get id(): string {
    return getSampleId(this.instrumentId, this.file)
  }

  get isLoaded(): boolean {
    return !(this.blob instanceof NonLoadedAudioBlob)
  }

  get isDirty(): boolean {
    return false
  }
}
