/*
 * Registers uploads and texts as content of a project and hands them out to its members. Routes
 * that touch a project first call projects.open, whose result is ignored: it has to throw for
 * those without access. A save stores content under a reference and answers with its id; the
 * lookups by id or by reference turn that into an address of the blob route, which sends the text
 * from the database or else the file named by the id.
 */
import { object } from '@quavella/qutils/codecs'
import { fromUrlSafeUuid } from '@quavella/qutils/uuidfunctions'
import { contentCalls as calls, storagePrefix } from '@quavella/qv_api_client/contract/content'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { longestText } from '../accounts/limitTexts.ts'
import type { User } from '../accounts/User.ts'
import type { Journal } from '../journal/Journal.ts'
import type { Projects } from '../projects/Projects.ts'
import { answering } from '../requests/answering.ts'
import { found, ServiceError } from '../requests/ServiceError.ts'
import type { Content, ContentKind, Contents } from './Contents.ts'
import type { StemProjects } from './StemProjects.ts'
import type { StoredFiles } from './StoredFiles.ts'

/**
 * Browsers may keep an answer for 365 days without asking again, so an id must go on meaning the
 * same bytes. "private" keeps shared caches from storing what only members may have.
 */
const lasting = 'private, max-age=31536000, immutable'

interface ContentParts {
  readonly projects: Projects
  readonly journal: Journal
  readonly files: StoredFiles
  readonly contents: Contents
  readonly stemProjects: StemProjects
}

const answer = answering<ContentParts>()
/** A recording that only happens to begin like a compressed stream would be sent as one. */
const answerPlain = answering<ContentParts>({ compress: false })
/**
 * Notes and transcripts come inside the request itself instead of as an upload, so their routes
 * set a body limit of their own.
 */
const answerTexts = answering<ContentParts>({ bodyLimit: longestText })

/** Register what users have sent with its project, and give it to all members. */
export const contentRoutes = [
  answer(
    calls.saveAudio,
    async ({ id, blob_url, type, journalReferenceId }, { user }, { projects, contents }) => {
      projects.open(id, user.id)
      if (!blob_url.startsWith(storagePrefix)) {
        throw new ServiceError('BadRequestException', `An upload is named by ${storagePrefix} and its name.`)
      }
      // Without a journal reference the address of the upload takes its place, so that a repeated
      // save still finds the content it made before.
      const content = { projectId: id, kind: type, reference: journalReferenceId ?? blob_url }
      return { blob_id: await contents.takeUpload(content, user.id, blob_url.slice(storagePrefix.length)) }
    },
  ),

  answerTexts(calls.saveNotes, (sent, { user }, parts) => keepText('notes', sent, user, parts)),

  answerTexts(calls.saveTranscript, (sent, { user }, parts) => keepText('transcript', sent, user, parts)),

  answer(calls.blobUrl, async ({ projectId, serverId, extension }, { user, origin }, parts) =>
    describe(projectId, open(projectId, serverId, user, parts), extension, origin),
  ),

  answer(calls.blobUrlByReference, async ({ projectId, reference, extension }, { user, origin }, parts) => {
    const { projects, journal, contents } = parts
    projects.open(projectId, user.id)
    const content = contents.findByReference(projectId, reference)
    if (content) return describe(projectId, content, extension, origin)
    // The app takes what isn't found for lost for good.
    const clientId = fromUrlSafeUuid(reference)
    // If the journal names the client id, the sender has yet to register the content, and the app
    // is told to ask again. A reference that is no UUID, such as the address of an upload, can't
    // be awaited this way.
    if (clientId && journal.mentions(projectId, clientId)) {
      throw new ServiceError('NotYetAvailableException', 'The content is still on its way.')
    }
    throw new ServiceError('NotFoundException', 'The project has no such content.')
  }),

  answerPlain(calls.blob, async ({ projectId, serverId }, { user }, parts, reply) => {
    const { files } = parts
    const { id, text } = open(projectId, serverId, user, parts)
    // Set before the two ways part, so that text and files both get them. With nosniff a browser
    // won't take a user's file for a page.
    reply.header('Cache-Control', lasting).header('X-Content-Type-Options', 'nosniff')
    if (text !== null) return reply.type('application/json').send(text)
    // The type is read from the stored file, and there is none if the file has gone. Both options
    // are off because sendFile would otherwise put its own type and caching in place of those set
    // here.
    return reply
      .type(found(await files.readType(id), 'The content is lost.'))
      .sendFile(id, files.folder, { contentType: false, cacheControl: false })
  }),

  answer(calls.stems, async ({ id, version }, { user }, { projects, stemProjects }) => {
    projects.open(id, user.id)
    return found(stemProjects.find(id, version), 'The project has no stems.')
  }),

  answer(calls.saveStems, async (stems, { user }, { projects, stemProjects }) => {
    projects.open(stems.id, user.id)
    stemProjects.replace(stems)
    return {}
  }),

  answer(calls.videos, async () => []),
]

/**
 * Access is checked before the text is read. Parsing only tests the text: what is kept is the
 * string as it came, so readers get back exactly what was sent.
 */
async function keepText(
  kind: ContentKind,
  { id, blob, journalReferenceId }: { id: string; blob: Blob; journalReferenceId: string },
  user: User,
  { projects, contents }: ContentParts,
) {
  projects.open(id, user.id)
  const text = await blob.text()
  if (!isObjectText(text)) throw new ServiceError('BadRequestException', 'This is no JSON object.')
  return { blob_id: await contents.keepText({ projectId: id, kind, reference: journalReferenceId }, text) }
}

/**
 * Looks for the content within the project that was opened, so an id from another project isn't
 * found through one's own.
 */
function open(
  projectId: string,
  serverId: string,
  user: User,
  { projects, contents }: ContentParts,
): Content {
  projects.open(projectId, user.id)
  return found(contents.find(projectId, serverId), 'The project has no such content.')
}

/**
 * The extension only completes the address; the blob route doesn't read it.
 */
const describe = (projectId: string, { id }: Content, extension: string, origin: string) => ({
  id,
  url: origin + pathTo(calls.blob.path, { projectId, serverId: id, extension }),
  headers: {},
})

function isObjectText(text: string): boolean {
  try {
    // "{" fails in the parser and ends in the catch, while "[]" and "7" parse and are left to the
    // codec to turn down.
    return object.read(JSON.parse(text)) !== undefined
  } catch {
    return false
  }
}
