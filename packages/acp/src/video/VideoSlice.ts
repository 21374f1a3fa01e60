import { NoRetry } from '@quavella/qapirequest/Retry'
import { Logger } from '@quavella/qlogger/Logger'
import { VideoData } from '@quavella/qproject/content/VideoData'
import type { VideoRegion } from '@quavella/qproject/regions/VideoRegion'
import type { ContentClients } from '../resources/ContentClients.ts'
import { RegionContent } from '../resources/RegionContent.ts'
import { RegionContentSlice } from '../resources/RegionContentSlice.ts'
import type { DownloadKind, Transfer } from '../resources/ResourceKind.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { audioDataRetry } from '../resources/resourceRetries.ts'

const logger = new Logger('VideoDataResourceService', { scope: 'ACP' })

/** Finds out from where the videos of the open project play. */
export class VideoSlice extends RegionContentSlice<VideoData, VideoRegion> {
  constructor(clients: ContentClients, loader: ResourceLoaderService) {
    super(videoContent, loader, { download: new Videos(clients) })
  }
}

const isMissing = ({ videoUrl }: VideoData): boolean => videoUrl === undefined

const videoContent = new RegionContent<VideoData, VideoRegion>({
  type: VideoData,
  areRegionsEqual: (a, b) => a.areTrackVideoRegionsEqual(b),
  regionsOf: (track) => track.videoRegions,
  contentOf: (region) => region.videoData,
  isMissing,
  withContent: (region, { videoUrl, failedLoading }) =>
    region.setData(region.videoData.copy({ videoUrl, failedLoading })),
})

class Videos implements DownloadKind<VideoData> {
  readonly type = VideoData
  readonly downloadRetry = audioDataRetry.download
  readonly isMissing = isMissing
  private readonly clients: ContentClients

  constructor(clients: ContentClients) {
    this.clients = clients
  }

  toCommand(data: VideoData) {
    return videoContent.put(data)
  }

  markFailed(data: VideoData): VideoData {
    return data.copy({ failedLoading: true })
  }

  /** One that nobody can name any more stays as it is. */
  async download(transfer: Transfer<VideoData>): Promise<VideoData> {
    const { resource, signal } = transfer
    const inLibrary = await this.findInLibrary(resource)
    signal.throwIfAborted()
    const videoUrl = inLibrary ?? (await this.findInProject(transfer))
    return videoUrl === undefined ? resource : resource.copy({ videoUrl })
  }

  private async findInLibrary({ videoMetadataId }: VideoData): Promise<string | undefined> {
    if (videoMetadataId === undefined) return undefined
    try {
      const library = await this.clients.videos.getLibrary()
      return library.find(({ id }) => id === videoMetadataId)?.videoUrl480p
    } catch (error) {
      logger.debug(`Video library lookup failed for ${videoMetadataId}: ${error}`)
      return undefined
    }
  }

  private async findInProject({ resource, projectId, signal }: Transfer<VideoData>) {
    const { clientId, serverId } = resource
    if (serverId === undefined) return undefined
    const options = { cancelToken: signal, retry: new NoRetry() }
    const { url } = await this.clients.assets.getBlobUrlByServerId(projectId, serverId, 'mp4', options)
    if (!url) throw new Error(`No API blob URL to resolve video ${clientId} from`)
    return url
  }
}
