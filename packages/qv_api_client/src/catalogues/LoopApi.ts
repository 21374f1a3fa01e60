import type { RequestOptions } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { object } from '@quavella/qutils/codecs'
import type { Json } from '@quavella/qutils/json'
import * as wire from '../contract/catalogue.ts'
import { pathTo } from '../contract/pathTo.ts'
import { CatalogueApi } from './CatalogueApi.ts'
import { Loop1 } from './Loop1.ts'
import { readLoopRecord } from './LoopRecord.ts'
import { Preset1 } from './Preset1.ts'

/** What a note loop plays, and what plays it. */
export interface LoopJsonData1 {
  readonly preset: Preset1
  readonly noteData: NoteBlob
}

export class LoopApi extends CatalogueApi {
  async callSearchApi(view: wire.CatalogueView, cancelToken?: AbortSignal): Promise<readonly Loop1[]> {
    const options = { queryParams: { view }, idempotent: true, cancelToken }
    return (await this.getCatalogue(wire.loopPaths.search, 'loops', options)).map(Loop1.fromRecord)
  }

  async getLoop1(id: string): Promise<Loop1> {
    const row = await this.getJson(Origins.web + wire.loopPaths.loop, { queryParams: { id } })
    return Loop1.fromRecord(readLoopRecord(row))
  }

  /** Asks the static host first for a published loop; the own origin has every loop. */
  async loadLoopJsonData1(
    loopId: string,
    { isPublished, cancelToken }: { isPublished: boolean; cancelToken?: AbortSignal },
  ): Promise<LoopJsonData1> {
    const load = async (url: string) => toLoopJsonData(await this.getJson(url, { cancelToken }))
    const own = Origins.web + pathTo(wire.loopPaths.content, { loopId })
    if (!isPublished) return load(own)
    return load(Origins.static + pathTo(wire.publishedPaths.loopContent, { loopId })).catch(() => load(own))
  }

  private async getJson(url: string, options: RequestOptions): Promise<Json> {
    const { data } = await this.client.request(url, { ...options, idempotent: true, responseType: 'json' })
    return data
  }
}

function toLoopJsonData(json: Json): LoopJsonData1 {
  const { v, preset, noteData } = object.read(json)
  if (v !== 1) throw new Error('Oops, to load this loop you need to update the app.')
  return { preset: Preset1.fromJson(object.read(preset)), noteData: NoteBlob.fromJson(object.read(noteData)) }
}
