/*
 * Wraps one `HttpClient` in an API client for each sort of content request, so that assets,
 * projects, stems, videos, downloads and uploads share a single connection to the service. The
 * constructor makes them all at once, and the fields never change afterwards.
 */
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { AssetsApi } from '@quavella/qv_api_client/content/AssetsApi'
import { GStorageUploadClient } from '@quavella/qv_api_client/content/GStorageUploadClient'
import { IoDownloadClient } from '@quavella/qv_api_client/content/IoDownloadClient'
import { StemApi } from '@quavella/qv_api_client/content/StemApi'
import { VideoLibraryApi } from '@quavella/qv_api_client/content/VideoLibraryApi'
import { ProjectApi } from '@quavella/qv_api_client/projects/ProjectApi'
import type { Tracker } from './TrackingHelper.ts'

/** The ways that content takes to the service and back. */
export class ContentClients {
  readonly assets: AssetsApi
  readonly projects: ProjectApi
  readonly stems: StemApi
  readonly videos: VideoLibraryApi
  readonly downloads: IoDownloadClient
  readonly uploads: GStorageUploadClient
  /**
   * Handed on just as the caller gave it. It is `undefined` when no tracker was passed, so whoever
   * uses it has to allow for that.
   */
  readonly tracker: Tracker | undefined

  constructor(client: HttpClient, tracker?: Tracker) {
    this.assets = new AssetsApi(client)
    this.projects = new ProjectApi(client)
    this.stems = new StemApi(client)
    this.videos = new VideoLibraryApi(client)
    this.downloads = new IoDownloadClient(client)
    this.uploads = new GStorageUploadClient(client)
    this.tracker = tracker
  }
}
