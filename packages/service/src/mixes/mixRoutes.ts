/*
 * Answers three calls about the mixes of songs: one asks for a mix, one gives the address of its
 * file, and one sends that file. Each opens the project as the asking user before it touches a
 * mix. The address from the second leads to the third, which opens the project again, so having
 * the address does not replace that step.
 */
import { mixCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import type { Projects } from '../projects/Projects.ts'
import { answering } from '../requests/answering.ts'
import { found, ServiceError } from '../requests/ServiceError.ts'
import type { Mixes } from './Mixes.ts'
import type { MixStatuses } from './MixStatuses.ts'

const mediaTypes = { wav: 'audio/wav', ogg: 'audio/ogg', mp3: 'audio/mpeg' }

/** For the system of whoever saves the file. */
const fileName = (title: string, format: string) =>
  `${title.replaceAll(/[/\\\p{Cc}]/gu, '').trim() || 'Untitled'}.${format}`

/**
 * Percent-encoded as UTF-8, since a header can't carry every letter: "Ü.mp3" becomes "%C3%9C.mp3".
 */
const nameFile = (name: string) => `attachment; filename*=UTF-8''${encodeURIComponent(name)}`

interface MixParts {
  readonly projects: Projects
  readonly mixes: Mixes
  readonly statuses: MixStatuses
}

const answer = answering<MixParts>()

/** Let members listen to their songs as they are, and take them along. */
export const mixRoutes = [
  answer(mixCalls.trigger, async ({ id }, { user }, { projects, statuses }) => {
    statuses.request(projects.open(id, user.id).id)
    return {}
  }),

  answer(mixCalls.download, async ({ projectId, format }, { user, origin }, { projects, statuses }) => {
    const { title } = projects.open(projectId, user.id)
    const mix = statuses.forPlaying(projectId, format)
    if (!mix) throw new ServiceError('NotFoundException', 'There is no mix yet.')
    const address = origin + pathTo(mixCalls.file.path, { projectId, number: mix.number, format })
    // Slashes, backslashes and control characters drop out of the title: "A/B" gives "AB.mp3", and
    // "/" alone gives "Untitled.mp3".
    const disposition = nameFile(fileName(title, format))
    // Browsers play again what they have heard under the same address, and a mix that is made anew keeps its number.
    const query = new URLSearchParams({ files: `${mix.files}`, 'response-content-disposition': disposition })
    return { url: `${address}?${query}`, headers: {} }
  }),

  answer(mixCalls.file, async ({ projectId, number, format }, { user }, { projects, mixes }, reply) => {
    const { title } = projects.open(projectId, user.id)
    // The number alone picks the files here. "files" in the query only tells addresses apart.
    const files = found(mixes.find(projectId, number)?.files, 'There is no such mix.')
    // Type and caching are set by hand, so sendFile must leave both alone.
    return reply
      .type(mediaTypes[format])
      .header('Content-Disposition', nameFile(fileName(title, format)))
      .header('Cache-Control', 'private, no-cache')
      .sendFile(`${files}.${format}`, mixes.folder, { contentType: false, cacheControl: false })
  }),
]
