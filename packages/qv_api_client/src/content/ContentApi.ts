import type { RequestOptions } from '@quavella/qapirequest/HttpClient'
import { type MembersOf, record, textForm } from '@quavella/qutils/codecs'
import { toUrlSafeUuid } from '@quavella/qutils/uuidfunctions'
import type { SavedBlob } from '../contract/content.ts'
import { ServiceApi } from '../ServiceApi.ts'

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
  protected async saveContent(path: string, form: FormData, options: RequestOptions): Promise<string> {
    const save = { ...options, method: 'POST', sendData: form, idempotent: true }
    return (await this.ask(path, savedBlob, save)).blob_id
  }

  protected saveText(
    path: string,
    { projectId, clientId, json, name }: TextFile,
    options: SaveOptions,
  ): Promise<string> {
    const form = new FormData()
    form.append('id', projectId)
    form.append('blob', new Blob([json], { type: 'application/json;charset=UTF-8' }), name)
    form.append('journalReferenceId', toUrlSafeUuid(clientId))
    return this.saveContent(path, form, { ...options, timeout: 300_000 })
  }
}
