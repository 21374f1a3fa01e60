import {
  type Entry,
  type JournalMessageName,
  journalPaths,
  type PublishedEntry,
  type SnapshotData,
  type SnapshotInfo,
  snapshotPaths,
} from '@quavella/qv_api_client/contract/journal'
import type { FastifyInstance } from 'fastify'
import { describeAuthor, type User } from '../accounts/User.ts'
import type { Projects } from '../projects/Projects.ts'
import type { RealtimeHost } from '../realtime/RealtimeHost.ts'
import { flag, id, integer, listUpTo, object, type Reader, Refusal, read, text } from '../requests/read.ts'
import { ServiceError } from '../ServiceError.ts'
import { commands, parseCommands } from './commands.ts'
import type { Journal, StoredEntry } from './Journal.ts'
import type { SnapshotMaker } from './SnapshotMaker.ts'
import type { Snapshots } from './Snapshots.ts'

const maxPage = 1000
const maxBody = 32 * 1024 * 1024

const pageSize: Reader<number> = (value) => {
  const count = integer(value)
  if (count >= 1 && count <= maxPage) return count
  throw new Refusal(`A number from 1 to ${maxPage} is expected.`)
}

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
  ops: parseCommands(opData) ?? [],
  sequenceNumber: number,
  locallyCreated: new Date(created).toISOString(),
})

export interface JournalParts {
  readonly projects: Projects
  readonly journal: Journal
  readonly snapshots: Snapshots
  readonly snapshotMaker: SnapshotMaker
  readonly realtime: RealtimeHost
}

export function journalRoutes(service: FastifyInstance, parts: JournalParts) {
  const { projects, journal, snapshots, snapshotMaker, realtime } = parts
  const openProject = (params: unknown, user: User) =>
    projects.open(read(params, { projectId: id }).projectId, user.id)

  service.get(journalPaths.entries, async ({ user, params, query, origin }) => {
    const project = openProject(params, user)
    const range = read(query, { minSequenceNo: integer, maxSequenceNo: integer, count: pageSize })
    return journal
      .entries(project.id, range.minSequenceNo, range.maxSequenceNo, range.count)
      .map((entry) => describeEntry(project.id, entry, origin))
  })

  service.post(journalPaths.save, { bodyLimit: maxBody }, async ({ user, params, body, origin }) => {
    const project = openProject(params, user)
    const { connectionKey, entries, publish } = read(body, {
      connectionKey: text,
      entries: listUpTo(
        maxPage,
        object({ projectId: id, clientUuid: id, name: text, opData: commands, externalUserId: integer }),
      ),
      publish: flag,
    })
    if (entries.some(({ projectId }) => projectId !== project.id)) {
      throw new ServiceError('BadRequestException', 'An entry belongs to another project.')
    }
    if (entries.some(({ externalUserId }) => externalUserId !== user.id)) {
      throw new ServiceError('AccessDeniedException', 'An entry was made by another user.')
    }
    const { stored, added } = journal.append(project.id, user, entries)
    const author = { userId: String(user.id), connectionId: connectionKey }
    const tell = (name: JournalMessageName, data: unknown) =>
      realtime.publish(project.id, project.channelKey, { name, data, ...author })
    if (publish) for (const entry of added) tell('journal_entry', publishedEntry(entry))
    // Somebody may have joined whom the author does not know of yet.
    else if (added.length > 0) tell('resync', '')
    return stored.map((entry) => describeEntry(project.id, entry, origin))
  })

  service.get(snapshotPaths.list, async ({ user, params, query }): Promise<SnapshotInfo[]> => {
    const { id: projectId } = openProject(params, user)
    const range = read(query, { minSequenceNo: integer, maxSequenceNo: integer })
    const snapshot = snapshots.newest(projectId, range.minSequenceNo, range.maxSequenceNo)
    return snapshot ? [{ projectId, sequenceNo: snapshot.number, createdAt: snapshot.created }] : []
  })

  service.get(snapshotPaths.latestData, async ({ user, params, query }): Promise<SnapshotData> => {
    const { id: projectId } = openProject(params, user)
    const { maxSequenceNo } = read(query, { maxSequenceNo: integer })
    const snapshot = snapshots.newestWithData(projectId, maxSequenceNo)
    if (!snapshot) throw new ServiceError('NotFoundException', 'There is no snapshot yet.')
    return { projectId, sequenceNo: snapshot.number, data: snapshot.data }
  })

  // A page that is going away has no token any more.
  service.post(
    snapshotPaths.makeLatest,
    { config: { tokenOptional: 'left empty' } },
    async ({ user, params }) => {
      snapshotMaker.request(openProject(params, user).id)
      return {}
    },
  )
}
