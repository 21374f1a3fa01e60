import type { AssetsApi } from '@quavella/qv_api_client/content/AssetsApi'
import type { GStorageUploadClient } from '@quavella/qv_api_client/content/GStorageUploadClient'
import type { IoDownloadClient } from '@quavella/qv_api_client/content/IoDownloadClient'
import type { Tracker } from './TrackingHelper.ts'

/** The ways that content takes to the service and back. */
export interface ContentClients {
  readonly assets: AssetsApi
  readonly downloads: IoDownloadClient
  readonly uploads: GStorageUploadClient
  readonly tracker?: Tracker | undefined
}
