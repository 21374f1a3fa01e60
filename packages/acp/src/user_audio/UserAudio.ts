import { NotFoundException } from '@quavella/qapirequest/ApiException'
import { NotYetAvailableException, OfflineException } from '@quavella/qapirequest/RemoteException'
import { NoRetry } from '@quavella/qapirequest/Retry'
import { Logger } from '@quavella/qlogger/Logger'
import { type AudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { object } from '@quavella/qutils/codecs'
import type { BlobUrl3 } from '@quavella/qv_api_client/content/AssetsApi'
import { FileDownloadException } from '@quavella/qv_api_client/content/IoDownloadClient'
import { audioData } from '../project_management/journalCodecs.ts'
import type { ContentClients } from '../resources/ContentClients.ts'
import type { DownloadKind, KeptForm, Transfer, UploadKind } from '../resources/ResourceKind.ts'
import { audioDataRetry, LostException } from '../resources/resourceRetries.ts'
import { TrackingHelper } from '../resources/TrackingHelper.ts'
import { preferredAudioFormat } from '../storage/AudioFileFormat.ts'
import { audioContent } from './audioContent.ts'
import { isRecording, keepWithProject, keyOf, noteServerId, sendOnce } from './audioFiles.ts'
import { uploadAudioData } from './uploadAudioData.ts'

const name = 'UserAudioResourceService'
const logger = new Logger(name, { scope: 'ACP' })

interface FetchedAudio {
  readonly bytes: Uint8Array<ArrayBuffer>
  readonly serverId: string | undefined
}

/** Gives the server id of audio that the service can make by itself; none when it has to be sent. */
export type AddLoop = (transfer: Transfer<AudioData>) => Promise<string | undefined>

/** What people record, import and make of loops. */
export class UserAudio implements DownloadKind<AudioData>, UploadKind<AudioData> {
  readonly type = AudioData
  /** The samples lie among the files of the project. */
  readonly keptForm: KeptForm<AudioData> = {
    name: 'audio',
    codec: {
      write: (data) => ({ ...object.read(audioData.write(data)), isRecording: this.recordings.has(data.id) }),
      read: (json) => {
        const data = audioData.read(json)
        if (object.read(json).isRecording === true) this.recordings.add(data.id)
        return data
      },
    },
  }
  readonly downloadRetry = audioDataRetry.download
  readonly downloadsAtOnce = 3
  readonly uploadRetry = audioDataRetry.upload
  private readonly clients: ContentClients
  private readonly tracking: TrackingHelper
  private readonly addLoop: AddLoop
  private readonly countRegions: (id: string) => number
  /** Under these ids the service has nothing that can be had. */
  private readonly failedServerIds = new Set<string>()
  /** What was recorded and not imported goes to the service as it is. */
  private readonly recordings = new Set<string>()
  private readonly reportedLostIds = new Set<string>()
  /** The bytes of the last answer that was not the audio, by its id; 0 where there was nothing. */
  private readonly refusedSizes = new Map<string, number>()

  constructor(clients: ContentClients, addLoop: AddLoop, countRegions: (id: string) => number) {
    this.clients = clients
    this.addLoop = addLoop
    this.tracking = new TrackingHelper(name, clients.tracker)
    this.countRegions = countRegions
  }

  toCommand(data: AudioData) {
    return audioContent.put(data)
  }

  markFailed(data: AudioData): AudioData {
    const { duration, frames, sampleRate, numberOfChannels } = data.blob
    const shape = { duration, frames, sampleRate, numberOfChannels }
    return data.copy({ blob: new NonLoadedAudioBlob({ ...shape, failedLoading: true }) })
  }

  async readFromStorage({ resource, storage }: Transfer<AudioData>): Promise<AudioData | undefined> {
    const { serverId } = resource
    // The page that has sent it may have ended before it could note that.
    if (serverId !== undefined) await noteServerId(resource, serverId, storage)
    const blob = await storage.readPlatformAudioBlob(keyOf(resource), 'project')
    return blob && resource.copy({ blob })
  }

  async download(transfer: Transfer<AudioData>): Promise<AudioData> {
    const { resource, storage, signal } = transfer
    const { bytes, serverId } = await this.fetch(transfer)
    signal.throwIfAborted()
    const { id } = resource
    // Audio that comes with the same length again is all that can be had now, and perhaps not all that there is.
    const isKnown = this.refusedSizes.get(id) === bytes.length
    const stored = storage.storeAudioBytes(bytes, preferredAudioFormat, keyOf(resource), {
      metadata: { serverId: serverId ?? null },
      isDownloaded: true,
      ...(isKnown ? { scope: 'session' } : { nonLoadedBlob: resource.blob }),
    })
    try {
      return resource.copy({ blob: await stored, serverId })
    } catch (error) {
      throw this.refuse(id, bytes.length, error)
    }
  }

  isDamaged({ id }: AudioData): boolean {
    return (this.refusedSizes.get(id) ?? 0) > 0
  }

  /** Something on the way may have answered, such as the log-in page of a network. The same answer again is final. */
  private refuse(id: string, size: number, cause: unknown): Error {
    const isFinal = this.refusedSizes.get(id) === size
    this.refusedSizes.set(id, size)
    if (isFinal) return new LostException(`The service has ${size} bytes for ${id}`, { cause })
    logger.warn(`${id} is fetched again`, cause)
    return new NotYetAvailableException({ message: String(cause), uri: id, statusCode: 200 })
  }

  upload(transfer: Transfer<AudioData>): Promise<AudioData> {
    const isThere = (serverId: string) => this.isThere(transfer, serverId)
    return sendOnce(transfer, isThere, async () => {
      const added = await this.addLoop(transfer)
      if (added !== undefined) return added
      const format = this.recordings.has(transfer.resource.id) ? 'wav' : preferredAudioFormat
      const blob = await this.findSamples(transfer)
      return uploadAudioData(this.clients, this.tracking, transfer, { blob, format })
    })
  }

  private async isThere({ projectId, signal }: Transfer<AudioData>, serverId: string): Promise<boolean> {
    const options = { cancelToken: signal, retry: new NoRetry() }
    try {
      await this.clients.assets.getBlobUrlByServerId(projectId, serverId, preferredAudioFormat, options)
      return true
    } catch (error) {
      if (error instanceof NotFoundException) return false
      throw error
    }
  }

  /** Those in the file, if there is one: to send them from memory would take as much of it again. */
  private async findSamples(transfer: Transfer<AudioData>): Promise<AudioBlob> {
    const { id, blob } = transfer.resource
    try {
      return (await this.readFromStorage(transfer))?.blob ?? blob
    } catch (error) {
      logger.warn(`The file of audio ${id} can't be read`, error)
      return blob
    }
  }

  /** Until then the end of the app would be its end. */
  async writeToStorage({ resource, storage }: Transfer<AudioData>): Promise<void> {
    if (await isRecording(resource, storage)) this.recordings.add(resource.id)
    await keepWithProject(resource, storage)
  }

  private async fetch(transfer: Transfer<AudioData>): Promise<FetchedAudio> {
    const { resource, projectId, signal } = transfer
    const { id, serverId } = resource
    const { assets } = this.clients
    const options = { cancelToken: signal, retry: new NoRetry() }
    if (serverId !== undefined && !this.failedServerIds.has(serverId)) {
      try {
        const location = await assets.getBlobUrlByServerId(projectId, serverId, preferredAudioFormat, options)
        return { ...(await this.fetchFrom(location, transfer)), serverId }
      } catch (error) {
        // Closing the project ends the request, which says nothing about the audio.
        signal.throwIfAborted()
        // Nor does a lost connection.
        if (error instanceof OfflineException) throw error
        this.failedServerIds.add(serverId)
        logger.debug(
          `>> Failed to download audio file ${serverId} - falling back to clientId. Error:\n${error}`,
        )
      }
    }
    try {
      const location = await assets.getBlobUrlByReference(projectId, id, preferredAudioFormat, options)
      return await this.fetchFrom(location, transfer)
    } catch (error) {
      signal.throwIfAborted()
      this.reportFailure(transfer, error)
      const isNothing = error instanceof NotFoundException || error instanceof FileDownloadException
      throw isNothing ? this.refuse(id, 0, error) : error
    }
  }

  private async fetchFrom(
    { id, url, headers }: BlobUrl3,
    { resource, signal }: Transfer<AudioData>,
  ): Promise<FetchedAudio> {
    if (!url) throw new Error('No blob URL for audio data')
    signal.throwIfAborted()
    // The browser may remember the answer that was refused. The service sends it again only if it has another.
    const fresh = this.refusedSizes.has(resource.id) && { 'Cache-Control': 'max-age=0' }
    const options = { headers: { ...headers, ...fresh }, cancelToken: signal }
    return { bytes: await this.clients.downloads.download('bytes', url, options), serverId: id }
  }

  private reportFailure({ resource, projectId }: Transfer<AudioData>, error: unknown): void {
    if (error instanceof NotYetAvailableException || error instanceof OfflineException) return
    const { id, serverId } = resource
    if (serverId !== undefined || !(error instanceof NotFoundException)) {
      const reason = `(recoverable - serverId present or transient error: ${error})`
      logger.warn(`Audio resource ${id} failed to load for project ${projectId} ${reason}`)
      return
    }
    if (this.reportedLostIds.has(id)) return
    this.reportedLostIds.add(id)
    this.tracking.trackSaveResourceError('Audio permanently lost', error, {
      resource_id: id,
      region_count: this.countRegions(id),
      data_loss: 'permanent',
      qv_project_id: projectId,
    })
  }
}
