/*
 * Fetches loops and turns the answers into the classes the app works with. A whole view passes
 * through the catalogue parser as plain records, while a single loop is read from its row right
 * here; both end in `Loop1.fromRecord`. The content of a note loop is read separately, from one of
 * two hosts, into a preset and its notes.
 */
import { Origins } from '@quavella/qapirequest/Origins'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { object } from '@quavella/qutils/codecs'
import type { Json } from '@quavella/qutils/json'
import { mapCalmly } from '@quavella/qutils/mapCalmly'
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
    const options = { idempotent: true, cancelToken }
    const { loops } = await this.getCatalogue(wire.loopCalls.search, { view }, 'loops', options)
    return mapCalmly(loops, Loop1.fromRecord)
  }

  async getLoop1(id: string): Promise<Loop1> {
    const { data } = await this.send(wire.loopCalls.loop, { id }, { idempotent: true, responseType: 'json' })
    return Loop1.fromRecord(readLoopRecord(data))
  }

  /** Asks the static host first for a published loop; the own origin has every loop. */
  async loadLoopJsonData1(
    loopId: string,
    { isPublished, cancelToken }: { isPublished: boolean; cancelToken?: AbortSignal },
  ): Promise<LoopJsonData1> {
    const options = { cancelToken, idempotent: true, responseType: 'json' } as const
    // A function, so that the own origin is asked only when it is needed.
    const loadOwn = async () =>
      toLoopJsonData((await this.send(wire.loopCalls.content, { loopId }, options)).data)
    if (!isPublished) return loadOwn()
    const published = Origins.static + pathTo(wire.publishedPaths.loopContent, { loopId })
    const answer = this.client.request(published, options)
    // The catch also covers the reading: a published file that arrives with `v` 2 throws in
    // `toLoopJsonData` and sends the request on to the own origin. An error from there reaches the
    // caller.
    return answer.then(({ data }) => toLoopJsonData(data)).catch(loadOwn)
  }
}

function toLoopJsonData(json: Json): LoopJsonData1 {
  const { v, preset, noteData } = object.read(json)
  if (v !== 1) throw new Error('Oops, to load this loop you need to update the app.')
  return { preset: Preset1.fromJson(object.read(preset)), noteData: NoteBlob.fromJson(object.read(noteData)) }
}
