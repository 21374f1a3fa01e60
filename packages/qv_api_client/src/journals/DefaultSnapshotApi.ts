import { NotFoundException } from '@quavella/qapirequest/ApiException'
import { Origins } from '@quavella/qapirequest/Origins'
import {
  encoded,
  integer,
  list,
  type MembersOf,
  object,
  optional,
  type ReadBy,
  record,
  text,
  time,
} from '@quavella/qutils/codecs'
import * as wire from '../contract/journal.ts'
import { pathTo } from '../contract/pathTo.ts'
import { ServiceApi } from '../ServiceApi.ts'
import { userDto } from '../users/UserDto.ts'

const snapshotInfoDto = record({
  creator: optional(userDto),
  description: optional(text),
  createdAt: time,
  projectId: optional(text),
  sequenceNo: optional(integer),
  name: optional(text),
} satisfies MembersOf<wire.SnapshotInfo>)
type SnapshotInfoDto = ReadBy<typeof snapshotInfoDto>

const snapshotDataDto = record({
  projectId: optional(text),
  /** Of the last journal entry that the data contain. */
  sequenceNo: optional(integer),
  /** The stored project. */
  data: encoded(object),
} satisfies MembersOf<wire.SnapshotData>)
type SnapshotDataDto = ReadBy<typeof snapshotDataDto>

export class DefaultSnapshotApi extends ServiceApi {
  /** @public For screens that list earlier versions of a song. */
  getSnapshotInfos(
    projectId: string,
    minSequenceNo: number,
    maxSequenceNo: number,
  ): Promise<readonly SnapshotInfoDto[]> {
    const newest = { projectId, minSequenceNo, maxSequenceNo, count: 1 } as const
    return this.ask(wire.snapshotCalls.list, newest, list(snapshotInfoDto))
  }

  /** None while the project has no snapshot up to that number. */
  async getLatestSnapshotData(
    projectId: string,
    maxSequenceNo: number,
  ): Promise<SnapshotDataDto | undefined> {
    const newest = { projectId, maxSequenceNo, orNull: 1 } as const
    try {
      const answer = optional(snapshotDataDto)
      return await this.ask(wire.snapshotCalls.latestData, newest, answer, { timeout: 30_000 })
    } catch (error) {
      if (error instanceof NotFoundException) return undefined
      throw error
    }
  }

  /** Asks for a snapshot and a mix of the newest version. Fails when the service doesn't take the order. */
  async orderLatestVersion(projectId: string): Promise<void> {
    await this.send(wire.snapshotCalls.makeLatest, { projectId })
  }

  /** The same, but nobody learns of a failure; works from a page that is going away. */
  saveSnapshotInfoForLatestVersion(projectId: string): void {
    this.client.postWithKeepalive(Origins.web + pathTo(wire.snapshotCalls.makeLatest.path, { projectId }))
  }
}
