/*
 * Reads and saves a project's journal in pages of at most `entriesAtOnce` entries, the limit of
 * the service. Reading walks from the newest page back to the oldest, while saving sends the pages
 * in the order given, one after the other. Both ways the answers pass through the same codec, so
 * callers get decoded commands instead of JSON text.
 */
import { ForeverRetry } from '@quavella/qapirequest/Retry'
import { list } from '@quavella/qutils/codecs'
import { decodeWithExtraLogs } from '@quavella/qutils/json'
import * as wire from '../contract/journal.ts'
import { type Sent, ServiceApi } from '../ServiceApi.ts'
import { type JournalEntryDto, journalEntryDto } from './JournalEntryDto.ts'

const entries = list(journalEntryDto)
const timeout = 30_000

export class DefaultJournalApi extends ServiceApi {
  /** None while the journal is empty. */
  async getMaxSequenceNumber(projectId: string): Promise<number | undefined> {
    // The service answers the newest entries of a range, so a count of 1 over the whole range
    // gives the last one. An empty list leaves `newest` undefined.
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
    const pages: (readonly JournalEntryDto[])[] = []
    // Runs backwards because a page holds the newest entries of its range. For 1 to 2500 it asks
    // for 1501–2500, 501–1500 and 1–500. With `first` above `last` it asks for nothing.
    for (let end = last; end >= first; ) {
      const start = Math.max(first, end - wire.entriesAtOnce + 1)
      const range = { minSequenceNo: start, maxSequenceNo: end, count: wire.entriesAtOnce }
      const page = await this.getJournalEntries(projectId, range)
      // Later pages hold older entries; putting them in front keeps the result ascending.
      pages.unshift(page)
      // A page of long entries may start later than asked: if 1501–2500 comes back from 1801 on,
      // the next range ends at 1800, and nothing is skipped. An empty page counts as read down to
      // `start`, so the loop still ends.
      end = (page[0]?.sequenceNo ?? start) - 1
    }
    return pages.flat()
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
    for (let start = 0; start < newEntries.length; start += wire.entriesAtOnce) {
      // Hides the codec `entries` inside the loop; the codec is used in `savePage`.
      const entries = newEntries.slice(start, start + wire.entriesAtOnce)
      // Waits for each page before sending the next, so 2500 entries go as 1000, 1000 and 500, in
      // order.
      saved.push(...(await this.savePage({ projectId, connectionKey, entries, publish }, cancelToken)))
    }
    return saved
  }

  private async savePage(
    page: Sent<typeof wire.journalCalls.save.fields>,
    cancelToken: AbortSignal | undefined,
  ): Promise<readonly JournalEntryDto[]> {
    const { data } = await this.send(wire.journalCalls.save, page, {
      idempotent: true,
      retry: new ForeverRetry(),
      timeout,
      cancelToken,
    })
    // Stands outside `send`, so an empty answer fails at once and isn't repeated by
    // `ForeverRetry`.
    if (data === '') throw new SyntaxError('Empty response from Journal Service when saving journal')
    return entries.read(decodeWithExtraLogs(data))
  }

  private getJournalEntries(
    projectId: string,
    range: { readonly minSequenceNo: number; readonly maxSequenceNo: number; readonly count: number },
  ): Promise<readonly JournalEntryDto[]> {
    return this.ask(wire.journalCalls.entries, { projectId, ...range }, entries, { timeout })
  }
}
