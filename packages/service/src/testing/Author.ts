import { AcknowledgeEntries } from '@quavella/acp/history/AcknowledgeEntries'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { writeProject } from '@quavella/acp/project_management/stored/writeProject'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { projectOf } from '@quavella/acp/testing/projectStore'
import type { RandomEdits } from '@quavella/acp/testing/RandomEdits'
import { encodeJson } from '@quavella/qutils/json'
import type { NewEntry, StoredEntry } from '../journal/Journal.ts'
import { readEntry } from '../journal/replayJournal.ts'

type HistoryStore = Awaited<ReturnType<typeof createHistoryStore>>

/** Somebody who edits at random, for tests that carry the entries to and fro by themselves. */
export class Author {
  readonly #app: HistoryStore
  readonly #edits: RandomEdits
  readonly #userId: number

  private constructor(app: HistoryStore, edits: RandomEdits, userId: number) {
    this.#app = app
    this.#edits = edits
    this.#userId = userId
  }

  static async start(edits: RandomEdits, userId: number): Promise<Author> {
    const app = await createHistoryStore()
    await app.store.perform(new LoadProject('song'), 'persist')
    return new Author(app, edits, userId)
  }

  get history(): HistoryState {
    return this.#app.store.get(HistoryState)
  }

  /** The project as it would be stored. */
  get stored(): string {
    return encodeJson(writeProject(projectOf(this.#app.store)))
  }

  edit(): Promise<void> {
    return this.#edits.perform(this.#app.store, this.#userId)
  }

  /** Leaves nothing that is only previewed. */
  finish(): Promise<void> {
    return this.#edits.finish(this.#app.store)
  }

  /** Some of the entries that have no number yet, as they are sent. */
  unsent(start: number, end: number): NewEntry[] {
    const { marshaller } = this.#app
    return this.history.unacknowledged
      .slice(start, end)
      .map(({ id, ops }) => ({ clientUuid: id, name: 'Edit', opData: encodeJson(marshaller.marshal(ops)) }))
  }

  /** Numbers so many of them in a journal, as the service does. */
  send(journal: StoredEntry[], count: number): void {
    const author = { id: this.#userId, username: '', firstName: '', lastName: '' }
    for (const entry of this.unsent(0, count)) {
      if (journal.some(({ clientUuid }) => clientUuid === entry.clientUuid)) continue
      journal.push({ ...entry, number: journal.length + 1, created: 0, author })
    }
  }

  /** Takes in so many more entries of the journal. */
  async receive(journal: readonly StoredEntry[], count = journal.length): Promise<void> {
    const { lastSequenceNumber: last } = this.history
    const news = journal.slice(last, last + count).map(readEntry)
    await this.#app.store.perform(new AcknowledgeEntries('song', news))
  }
}
