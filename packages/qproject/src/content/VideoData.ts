import { valueData } from '@quavella/qutils/data'
import type { LoadableResource } from './LoadableResource.ts'

/** A video of the service's library, or one stored with the project. Only its address is ever loaded. */
export class VideoData
  extends valueData<{
    /** The project and its regions name the video by it. */
    clientId: string
    /** Names it in the video library. */
    videoMetadataId?: string | undefined
    /** In seconds. */
    duration?: number | undefined
    videoUrl?: string | undefined
    failedLoading: boolean
    serverId?: string | undefined
  }>()
  implements LoadableResource
{
  get id(): string {
    return this.clientId
  }

  get isLoaded(): boolean {
    return true
  }

  get isLoading(): boolean {
    return false
  }

  get isDirty(): boolean {
    return this.serverId === undefined
  }
}
