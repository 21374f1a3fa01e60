import { NotFoundException } from '@quavella/qapirequest/ApiException'
import {
  integer,
  list,
  type MembersOf,
  number,
  optional,
  type ReadBy,
  record,
  text,
} from '@quavella/qutils/codecs'
import { contentCalls, type StemProject } from '../contract/content.ts'
import { ServiceApi } from '../ServiceApi.ts'

const stem1 = record({
  trackId: text,
  startBeat: number,
  /** Beats. */
  length: number,
  blobId: text,
  /** Of the track as it was rendered. */
  checksum: text,
})
export type Stem1 = ReadBy<typeof stem1>

const stemProject1 = record({
  id: optional(text),
  version: optional(integer),
  stems: list(stem1),
} satisfies MembersOf<StemProject>)

/** The rendered tracks of a project, for devices that lack a plug-in. */
export class StemApi extends ServiceApi {
  /** None when the service has no stems of this version of the project. */
  async getStemProject1(id: string, version: number): Promise<readonly Stem1[] | undefined> {
    try {
      return (await this.ask(contentCalls.stems, { id, version }, stemProject1, { idempotent: true })).stems
    } catch (error) {
      if (error instanceof NotFoundException) return undefined
      throw error
    }
  }

  async saveStemProject1(id: string, version: number, stems: readonly Stem1[]): Promise<void> {
    await this.send(contentCalls.saveStems, { id, version, stems }, { idempotent: true })
  }
}
