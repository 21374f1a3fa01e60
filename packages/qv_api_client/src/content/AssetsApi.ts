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
import { decodeWithExtraLogs } from '@quavella/qutils/json'
import { whenFailed } from '@quavella/qutils/promises'
import { toUrlSafeUuid } from '@quavella/qutils/uuidfunctions'
import { instrumentCalls } from '../contract/catalogue.ts'
import * as wire from '../contract/content.ts'
import { pathTo } from '../contract/pathTo.ts'
import type { Sent } from '../ServiceApi.ts'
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

/** In milliseconds: others wait behind an address that never comes. */
const timeout = 20_000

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
      bpm: bpm === undefined ? undefined : String(Math.round(bpm)),
    }
    const send = { ...options, idempotent: true, timeout: 60_000 }
    const answer = this.ask(wire.contentCalls.addLoop, sent, addedLoop, send)
    const { blobId } = await whenFailed(answer, (error) => Log.warn('Could not add loop to project', error))
    return blobId
  }

  /** `blobUrl` is the storage location that the upload gave. */
  saveAudioDataBlob(
    projectId: string,
    blobUrl: string,
    { clientId, ...options }: SaveOptions & { clientId?: string } = {},
  ): Promise<string> {
    const journalReferenceId = clientId === undefined ? undefined : toUrlSafeUuid(clientId)
    return this.saveAudio2({ id: projectId, blob_url: blobUrl, type: 'track', journalReferenceId }, options)
  }

  saveAudioStemBlob(projectId: string, blobUrl: string, cancelToken?: AbortSignal): Promise<string> {
    return this.saveAudio2({ id: projectId, blob_url: blobUrl, type: 'stem' }, { cancelToken })
  }

  saveNotes1(projectId: string, json: string, clientId: string, options: SaveOptions = {}): Promise<string> {
    const file = { projectId, clientId, json, name: 'notes.not' }
    return this.saveText(wire.contentCalls.saveNotes, file, options)
  }

  getBlobUrlByServerId(
    projectId: string,
    serverId: string,
    extension: string,
    options: FetchOptions = {},
  ): Promise<BlobUrl3> {
    const content = { projectId, serverId, extension }
    return this.ask(wire.contentCalls.blobUrl, content, blobUrl3, { ...options, idempotent: true, timeout })
  }

  /** Fails with a `NotYetAvailableException` while the content is still on its way to the service. */
  async getBlobUrlByReference(
    projectId: string,
    clientId: string,
    extension: string,
    options: FetchOptions = {},
  ): Promise<BlobUrl3> {
    const content = { projectId, reference: toUrlSafeUuid(clientId), extension }
    const { status, data } = await this.send(wire.contentCalls.blobUrlByReference, content, {
      ...options,
      headers: { 'Cache-Control': 'max-age=0' },
      idempotent: true,
      timeout,
    })
    if (status === 202) {
      const uri = Origins.web + pathTo(wire.contentCalls.blobUrlByReference.path, content)
      throw new NotYetAvailableException({ message: 'Blob not yet available', uri, statusCode: status })
    }
    return blobUrl3.read(decodeWithExtraLogs(data))
  }

  getSampledInstrumentAssetBlobUrl3ByServerId(
    projectId: string,
    instrumentId: string,
    serverId: string,
    extension: string,
    options: FetchOptions = {},
  ): Promise<BlobUrl3> {
    const sample = { projectId, instrumentId, serverId, extension }
    return this.ask(instrumentCalls.sampleUrl, sample, blobUrl3, { ...options, idempotent: true, timeout })
  }

  private saveAudio2(
    audio: Sent<typeof wire.contentCalls.saveAudio.fields>,
    options: SaveOptions,
  ): Promise<string> {
    const retry = options.retry ?? new ForeverRetry()
    return this.saveContent(wire.contentCalls.saveAudio, audio, { ...options, retry, timeout: 60_000 })
  }
}
