/*
 * Answers the calls of the contract for journal entries and snapshots. Each route opens the
 * project for the user first and works with the parts it is handed. A save goes through the
 * journal, then tells the others in the project over realtime, then answers. Reading the latest
 * snapshot may have to wait for the first one to be made, whereas leaving a project only asks for
 * one and does not wait.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { list, object } from '@quavella/qutils/codecs'
import {
  type Entry,
  type JournalMessageName,
  journalCalls,
  type PublishedEntry,
  snapshotCalls,
} from '@quavella/qv_api_client/contract/journal'
import { longestText } from '../accounts/limitTexts.ts'
import { describeAuthor } from '../accounts/User.ts'
import type { Projects } from '../projects/Projects.ts'
import type { RealtimeHost } from '../realtime/RealtimeHost.ts'
import { answering } from '../requests/answering.ts'
import { found, ServiceError } from '../requests/ServiceError.ts'
import type { Journal, StoredEntry } from './Journal.ts'
import type { SnapshotMaker } from './SnapshotMaker.ts'
import type { Snapshots } from './Snapshots.ts'

/** Characters of commands. */
const longestMessage = 100_000
/** Milliseconds after which whoever opens a song goes without its first snapshot, and plays the whole journal. */
const longestWait = 10_000

/**
 * An entry as it is answered to a request, with the commands still as text. `publishedEntry` gives
 * the realtime form, in which they are parsed.
 */
const describeEntry = (projectId: string, entry: StoredEntry, origin: string): Entry => ({
  projectId,
  sequenceNo: entry.number,
  clientUuid: entry.clientUuid,
  opData: entry.opData,
  createdAt: entry.created,
  acknowledgedAt: entry.created,
  name: entry.name,
  user: describeAuthor(entry.author, origin),
})

/**
 * Parsing cannot fail for entries that came through the save route, which refuses any other text.
 * The trim removes the space that is left over when one of the names is empty.
 */
const publishedEntry = ({
  clientUuid,
  author,
  name,
  opData,
  number,
  created,
}: StoredEntry): PublishedEntry => ({
  id: clientUuid,
  originator: { userId: author.id, name: `${author.firstName} ${author.lastName}`.trim() },
  name,
  ops: list(object).read(JSON.parse(opData)),
  sequenceNumber: number,
  locallyCreated: new Date(created).toISOString(),
})

/** Mixes a project once it is left alone. */
interface MixPlans {
  plan(projectId: string): void
}

interface JournalParts {
  readonly projects: Projects
  readonly journal: Journal
  readonly snapshots: Snapshots
  readonly snapshotMaker: SnapshotMaker
  readonly mixes: MixPlans
  readonly realtime: RealtimeHost
}

const answer = answering<JournalParts>()

export const journalRoutes = [
  answer(
    journalCalls.entries,
    async ({ projectId, minSequenceNo, maxSequenceNo, count }, { user, origin }, { projects, journal }) => {
      const project = projects.open(projectId, user.id)
      // Fewer than `count` may come back although the range holds more, since the journal stops
      // early at long entries. The newest are there, so whoever wants the rest asks again below
      // the lowest number.
      return journal
        .entries(project.id, minSequenceNo, maxSequenceNo, count)
        .map((entry) => describeEntry(project.id, entry, origin))
    },
  ),

  answering<JournalParts>({ bodyLimit: longestText })(
    journalCalls.save,
    async (sent, { user, origin }, { projects, journal, realtime }) => {
      const { connectionKey, entries, publish } = sent
      const project = projects.open(sent.projectId, user.id)
      if (entries.some(({ projectId }) => projectId !== project.id)) {
        throw new ServiceError('BadRequestException', 'An entry belongs to another project.')
      }
      // The journal writes `user` as the author of all entries, so one made by somebody else would
      // be kept under the wrong name.
      if (entries.some(({ externalUserId }) => externalUserId !== user.id)) {
        throw new ServiceError('AccessDeniedException', 'An entry was made by another user.')
      }
      // `stored` has an entry for each one sent, in that order, and `added` just those that were
      // new. A save that is repeated thus gets its full answer, but nobody is told twice.
      const { stored, added } = await journal.save(project.id, user, entries)
      const author = { userId: String(user.id), connectionId: connectionKey }
      const tell = (name: JournalMessageName, data: unknown) =>
        realtime.publish(project.id, project.channelKey, { name, data, ...author })
      // A message is in memory once for each who is slow to read it.
      const isShort = added.every(({ opData }) => opData.length < longestMessage)
      // One entry of 100,000 characters or more turns the messages for the whole save into a
      // single `resync`. With nothing added, neither branch sends anything.
      if (publish && isShort) for (const entry of added) tell('journal_entry', publishedEntry(entry))
      // Whoever is there looks for themselves. Somebody may have joined whom the author does not know of yet.
      else if (added.length > 0) tell('resync', '')
      return stored.map((entry) => describeEntry(project.id, entry, origin))
    },
  ),

  answer(
    snapshotCalls.list,
    async ({ projectId, minSequenceNo, maxSequenceNo }, { user }, { projects, snapshots }) => {
      projects.open(projectId, user.id)
      const snapshot = snapshots.newest(projectId, minSequenceNo, maxSequenceNo)
      // At most one snapshot is listed, the newest in the range, whatever `count` says.
      return snapshot ? [{ projectId, sequenceNo: snapshot.number, createdAt: snapshot.created }] : []
    },
  ),

  answer(snapshotCalls.latestData, async ({ projectId, maxSequenceNo, orNull }, { user }, parts) => {
    const { projects, journal, snapshots, snapshotMaker } = parts
    const { id } = projects.open(projectId, user.id)
    // A song that somebody was given has never been left. Every project begins with an entry that says nothing.
    const last = journal.highestNumber(id)
    // Any snapshot up to the last entry will do here, even one that cannot be opened, so the wait
    // is for projects that have none at all.
    if (last > 1 && !snapshots.newest(id, 1, last)) {
      // When the time is up first, the turn goes on and serves whoever opens the project next. The
      // timer does not keep the process alive.
      await Promise.race([snapshotMaker.make(id), wait(longestWait, undefined, { ref: false })])
    }
    // Its number may lie below `maxSequenceNo`: with snapshots 4 and 7, asking for 6 gives 4, and
    // the entries after 4 have yet to be played.
    const latest = snapshots.newestToOpen(projectId, maxSequenceNo)
    // Callers that ask with `orNull` get null where others get a 404.
    if (!latest && orNull) return null
    const { number: sequenceNo, data } = found(latest, 'There is no snapshot yet.')
    return { projectId, sequenceNo, data }
  }),

  // A page that is going away has no token any more.
  answering<JournalParts>({ config: { tokenOptional: 'left empty' } })(
    snapshotCalls.makeLatest,
    async ({ projectId }, { user }, { projects, snapshotMaker, mixes }) => {
      const { id } = projects.open(projectId, user.id)
      // Asked for without urgency, so it lets work go first that somebody waits for. The answer
      // leaves before the snapshot is made.
      snapshotMaker.request(id)
      mixes.plan(id)
      return {}
    },
  ),
]
