import type { RequestOptions } from '@quavella/qapirequest/HttpClient'
import { type Codecs, type MembersOf, record, textForm } from '@quavella/qutils/codecs'
import { toUrlSafeUuid } from '@quavella/qutils/uuidfunctions'
import type { Call } from '../contract/call.ts'
import type { contentCalls, SavedBlob } from '../contract/content.ts'
import { type Sent, ServiceApi } from '../ServiceApi.ts'

export type SaveOptions = Pick<RequestOptions, 'cancelToken' | 'onUploadProgress' | 'retry'>

const savedBlob = record({ blob_id: textForm } satisfies MembersOf<SavedBlob>)

interface TextFile {
  readonly projectId: string
  /** The id that the content has in the project's journal. */
  readonly clientId: string
  readonly json: string
  readonly name: string
}

/** Registers content with a project. */
export abstract class ContentApi extends ServiceApi {
  /** Gives the content's server id. */
  protected async saveContent<Fields extends Codecs>(
    call: Call<Fields, SavedBlob>,
    fields: Sent<Fields>,
    options: RequestOptions,
  ): Promise<string> {
    return (await this.ask(call, fields, savedBlob, { ...options, idempotent: true })).blob_id
  }

  protected saveText(
    call: typeof contentCalls.saveNotes | typeof contentCalls.saveTranscript,
    { projectId, clientId, json, name }: TextFile,
    options: SaveOptions,
  ): Promise<string> {
    const blob = new File([json], name, { type: 'application/json;charset=UTF-8' })
    const fields = { id: projectId, blob, journalReferenceId: toUrlSafeUuid(clientId) }
    return this.saveContent(call, fields, { ...options, timeout: 300_000 })
  }
}
