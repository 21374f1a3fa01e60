import { object } from '@quavella/qutils/codecs'
import { fromUrlSafeUuid } from '@quavella/qutils/uuidfunctions'
import { contentCalls as calls, storagePrefix } from '@quavella/qv_api_client/contract/content'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Journal } from '../journal/Journal.ts'
import type { Projects } from '../projects/Projects.ts'
import { answering } from '../requests/answering.ts'
import { readForms } from '../requests/readForms.ts'
import { ServiceError } from '../ServiceError.ts'
import type { Content, ContentKind, Contents } from './Contents.ts'
import type { StemProjects } from './StemProjects.ts'
import type { StoredFiles } from './StoredFiles.ts'

const longestText = 8_000_000
const lasting = 'private, max-age=31536000, immutable'

export interface ContentParts {
  readonly projects: Projects
  readonly journal: Journal
  readonly files: StoredFiles
  readonly contents: Contents
  readonly stemProjects: StemProjects
}

/** Registers what users have sent with its project, and gives it to all members. */
export function contentRoutes(service: FastifyInstance, parts: ContentParts) {
  const { projects, journal, files, contents, stemProjects } = parts
  readForms(service)
  const answer = answering(service)
  const answerTexts = answering(service, { bodyLimit: longestText })

  answer(calls.saveAudio, async ({ id, blob_url, type, journalReferenceId }, { user }) => {
    projects.open(id, user.id)
    if (!blob_url.startsWith(storagePrefix)) {
      throw new ServiceError('BadRequestException', `An upload is named by ${storagePrefix} and its name.`)
    }
    const content = { projectId: id, kind: type, reference: journalReferenceId ?? blob_url }
    return { blob_id: await contents.takeUpload(content, user.id, blob_url.slice(storagePrefix.length)) }
  })

  const keepText =
    (kind: ContentKind) =>
    async (sent: { id: string; blob: Blob; journalReferenceId: string }, { user }: FastifyRequest) => {
      const { id, blob, journalReferenceId } = sent
      projects.open(id, user.id)
      const text = await blob.text()
      if (!isObjectText(text)) throw new ServiceError('BadRequestException', 'This is no JSON object.')
      return {
        blob_id: await contents.keepText({ projectId: id, kind, reference: journalReferenceId }, text),
      }
    }
  answerTexts(calls.saveNotes, keepText('notes'))
  answerTexts(calls.saveTranscript, keepText('transcript'))

  const describe = (projectId: string, { id }: Content, extension: string, { origin }: FastifyRequest) => ({
    id,
    url: origin + pathTo(calls.blob.path, { projectId, serverId: id, extension }),
    headers: {},
  })
  const open = (projectId: string, serverId: string, { user }: FastifyRequest): Content => {
    projects.open(projectId, user.id)
    const content = contents.find(projectId, serverId)
    if (content) return content
    throw new ServiceError('NotFoundException', 'The project has no such content.')
  }

  answer(calls.blobUrl, async ({ projectId, serverId, extension }, request) =>
    describe(projectId, open(projectId, serverId, request), extension, request),
  )

  answer(calls.blobUrlByReference, async ({ projectId, reference, extension }, request) => {
    projects.open(projectId, request.user.id)
    const content = contents.findByReference(projectId, reference)
    if (content) return describe(projectId, content, extension, request)
    // The app takes what isn't found for lost for good.
    const clientId = fromUrlSafeUuid(reference)
    if (clientId && journal.mentions(projectId, clientId)) {
      throw new ServiceError('NotYetAvailableException', 'The content is still on its way.')
    }
    throw new ServiceError('NotFoundException', 'The project has no such content.')
  })

  answer(calls.blob, async ({ projectId, serverId }, request, reply) => {
    const { id, text } = open(projectId, serverId, request)
    reply.header('Cache-Control', lasting).header('X-Content-Type-Options', 'nosniff')
    if (text !== null) return reply.type('application/json').send(text)
    return reply
      .type(await files.readType(id))
      .sendFile(id, files.folder, { contentType: false, cacheControl: false })
  })

  answer(calls.stems, async ({ id, version }, { user }) => {
    projects.open(id, user.id)
    const stems = stemProjects.find(id, version)
    if (stems) return stems
    throw new ServiceError('NotFoundException', 'The project has no stems.')
  })

  answer(calls.saveStems, async (stems, { user }) => {
    projects.open(stems.id, user.id)
    stemProjects.replace(stems)
    return {}
  })

  answer(calls.videos, async () => [])
}

function isObjectText(text: string): boolean {
  try {
    return object.read(JSON.parse(text)) !== undefined
  } catch {
    return false
  }
}
