import type { RequestOptions } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { NotYetAvailableException } from '@quavella/qapirequest/RemoteException'
import { ForeverRetry } from '@quavella/qapirequest/Retry'
import { Log } from '@quavella/qlogger/Log'
import {
  dictionary,
  type MembersOf,
  optional,
  or,
  type ReadBy,
  record,
  text,
  textForm,
} from '@quavella/qutils/codecs'
import { whenFailed } from '@quavella/qutils/promises'
import { toUrlSafeUuid } from '@quavella/qutils/uuidfunctions'
import { instrumentPaths } from '../contract/catalogue.ts'
import * as wire from '../contract/content.ts'
import { pathTo } from '../contract/pathTo.ts'
import { ContentApi, type SaveOptions } from './ContentApi.ts'

/** Where a stored file can be had, with the headers that fetching it needs. */
const blobUrl3 = record({
  id: optional(text),
  url: optional(text),
  headers: or(dictionary(text), {}),
} satisfies MembersOf<wire.BlobUrl>)
export type BlobUrl3 = ReadBy<typeof blobUrl3>

const addedLoop = record({ blobId: textForm } satisfies MembersOf<wire.AddedLoop>)

interface AddedLoop {
  readonly projectId: string
  readonly loopId: string
  readonly clientId: string
  /** 0 is the loop's own tempo, as is none. */
  readonly bpm?: number | undefined
  readonly chord?: string | undefined
}

type FetchOptions = Pick<RequestOptions, 'cancelToken' | 'retry'>

/**
 * Registers content with a project and finds it again. Client ids are the UUIDs that content has in the journal;
 * server ids are answered by the registering calls.
 */
export class AssetsApi extends ContentApi {
  /** Renders a loop as the project's audio; gives its server id. */
  async addLoopToProject2(
    { clientId, bpm, ...loop }: AddedLoop,
    options: FetchOptions = {},
  ): Promise<string> {
    const sent = {
      ...loop,
      journalReferenceId: toUrlSafeUuid(clientId),
      ...(bpm !== undefined && { bpm: String(Math.round(bpm)) }),
    } satisfies { [Name in keyof wire.AddLoop]: string | undefined }
    const answer = this.ask(wire.contentPaths.addLoop, addedLoop, {
      ...options,
      method: 'PUT',
      sendData: JSON.stringify(sent),
      idempotent: true,
      timeout: 60_000,
    })
    const { blobId } = await whenFailed(answer, (error) => Log.warn('Could not add loop to project', error))
    return blobId
  }

  /** `blobUrl` is the storage location that the upload gave. */
  saveAudioDataBlob(
    projectId: string,
    blobUrl: string,
    { clientId, ...options }: SaveOptions & { clientId?: string } = {},
  ): Promise<string> {
    const reference = clientId === undefined ? undefined : toUrlSafeUuid(clientId)
    return this.saveAudio2({ id: projectId, blob_url: blobUrl, type: 'track' }, reference, options)
  }

  saveAudioStemBlob(projectId: string, blobUrl: string, cancelToken?: AbortSignal): Promise<string> {
    return this.saveAudio2({ id: projectId, blob_url: blobUrl, type: 'stem' }, undefined, { cancelToken })
  }

  saveNotes1(projectId: string, json: string, clientId: string, options: SaveOptions = {}): Promise<string> {
    const file = { projectId, clientId, json, name: 'notes.not' }
    return this.saveText(wire.contentPaths.saveNotes, file, options)
  }

  getBlobUrlByServerId(
    projectId: string,
    serverId: string,
    extension: string,
    options: FetchOptions = {},
  ): Promise<BlobUrl3> {
    const path = pathTo(wire.contentPaths.blobUrl, { projectId, serverId, extension })
    return this.ask(path, blobUrl3, { ...options, idempotent: true })
  }

  /** Fails with a `NotYetAvailableException` while the content is still on its way to the service. */
  async getBlobUrlByReference(
    projectId: string,
    clientId: string,
    extension: string,
    options: FetchOptions = {},
  ): Promise<BlobUrl3> {
    const reference = toUrlSafeUuid(clientId)
    const uri =
      Origins.web + pathTo(wire.contentPaths.blobUrlByReference, { projectId, reference, extension })
    const { status, data } = await this.client.request(uri, {
      ...options,
      headers: { 'Cache-Control': 'max-age=0' },
      idempotent: true,
      responseType: 'json',
    })
    if (status === 202) {
      throw new NotYetAvailableException({ message: 'Blob not yet available', uri, statusCode: status })
    }
    return blobUrl3.read(data)
  }

  getSampledInstrumentAssetBlobUrl3ByServerId(
    projectId: string,
    instrumentId: string,
    serverId: string,
    extension: string,
    options: FetchOptions = {},
  ): Promise<BlobUrl3> {
    const path = pathTo(instrumentPaths.sampleUrl, { instrumentId, serverId, extension })
    return this.ask(path, blobUrl3, { ...options, queryParams: { projectId }, idempotent: true })
  }

  private saveAudio2(
    fields: wire.SaveAudioForm,
    reference: string | undefined,
    options: SaveOptions,
  ): Promise<string> {
    const form = new FormData()
    for (const [name, value] of Object.entries(fields)) form.append(name, value)
    if (reference) form.append('journalReferenceId', reference)
    const retry = options.retry ?? new ForeverRetry()
    return this.saveContent(wire.contentPaths.saveAudio, form, { ...options, retry, timeout: 60_000 })
  }
}
