import { Origins } from '@quavella/qapirequest/Origins'
import { ForeverRetry } from '@quavella/qapirequest/Retry'
import { list } from '@quavella/qutils/codecs'
import { decodeWithExtraLogs } from '@quavella/qutils/json'
import * as wire from '../contract/journal.ts'
import { pathTo } from '../contract/pathTo.ts'
import { ServiceApi } from '../ServiceApi.ts'
import { type JournalEntryDto, journalEntryDto } from './JournalEntryDto.ts'

const entries = list(journalEntryDto)
/** The service takes and gives no more at once. */
const pageSize = 1000
const timeout = 30_000

export class DefaultJournalApi extends ServiceApi {
  /** None while the journal is empty. */
  async getMaxSequenceNumber(projectId: string): Promise<number | undefined> {
    const [newest] = await this.getJournalEntries(projectId, {
      minSequenceNo: 1,
      maxSequenceNo: 2 ** 32,
      count: 1,
    })
    return newest?.sequenceNo
  }

  /** The entries with these numbers, both ends included. */
  async getAllJournalEntriesUpToSequenceNo(
    projectId: string,
    first: number,
    last: number,
  ): Promise<readonly JournalEntryDto[]> {
    const found: JournalEntryDto[] = []
    for (let start = first; start <= last; start += pageSize) {
      const end = Math.min(last, start + pageSize - 1)
      const range = { minSequenceNo: start, maxSequenceNo: end, count: pageSize }
      found.push(...(await this.getJournalEntries(projectId, range)))
    }
    return found
  }

  /**
   * Gives the entries as the service numbered them. Goes on until the service answers: an entry that it knows
   * is not stored twice. `connectionKey` is the realtime connection that needs no copy.
   */
  async saveJournalEntries(
    projectId: string,
    connectionKey: string,
    newEntries: readonly wire.NewEntry[],
    publish: boolean,
    cancelToken?: AbortSignal,
  ): Promise<readonly JournalEntryDto[]> {
    const saved: JournalEntryDto[] = []
    for (let start = 0; start < newEntries.length; start += pageSize) {
      const page = { connectionKey, entries: newEntries.slice(start, start + pageSize), publish }
      saved.push(...(await this.savePage(projectId, page, cancelToken)))
    }
    return saved
  }

  private async savePage(
    projectId: string,
    page: wire.SaveEntries,
    cancelToken: AbortSignal | undefined,
  ): Promise<readonly JournalEntryDto[]> {
    const { data } = await this.client.request(Origins.web + pathTo(wire.journalPaths.save, { projectId }), {
      method: 'POST',
      sendData: JSON.stringify(page),
      idempotent: true,
      retry: new ForeverRetry(),
      timeout,
      cancelToken,
    })
    if (data === '') throw new SyntaxError('Empty response from Journal Service when saving journal')
    return entries.read(decodeWithExtraLogs(data))
  }

  private getJournalEntries(
    projectId: string,
    range: wire.EntriesQuery,
  ): Promise<readonly JournalEntryDto[]> {
    const path = pathTo(wire.journalPaths.entries, { projectId })
    return this.ask(path, entries, { queryParams: { ...range }, timeout })
  }
}
