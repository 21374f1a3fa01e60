/*
 * Answers requests about loops: lists, rows, notes, audio, browsing order, recommendations and
 * adding a loop to a project. A handler first finds the loop as the asking user may see it, then
 * leaves the audio to the sounds and the order to the functions for it. What cannot be found or
 * read is thrown as a ServiceError. The published notes are the one route here that is open to
 * anybody, so it looks for loops without a user.
 */
import { collect } from '@quavella/qutils/iterables'
import { answers, get } from '@quavella/qv_api_client/contract/call'
import {
  loopCalls as calls,
  type LoopContent,
  publishedPaths,
} from '@quavella/qv_api_client/contract/catalogue'
import { contentCalls } from '@quavella/qv_api_client/contract/content'
import { id } from '@quavella/qv_api_client/contract/fields'
import type { Accounts } from '../accounts/Accounts.ts'
import type { Contents } from '../content/Contents.ts'
import type { Projects } from '../projects/Projects.ts'
import { answering } from '../requests/answering.ts'
import { found, ServiceError } from '../requests/ServiceError.ts'
import type { CatalogueSounds } from './CatalogueSounds.ts'
import { checkView } from './checkView.ts'
import type { Loops } from './Loops.ts'
import { orderLoops, recommendLoops } from './loopOrder.ts'
import type { Presets } from './Presets.ts'
import type { SeedLoop } from './Seed.ts'

const publishedContent = get(`/static${publishedPaths.loopContent}`, { loopId: id }, answers<LoopContent>())

interface LoopParts {
  readonly accounts: Accounts
  readonly projects: Projects
  readonly contents: Contents
  readonly presets: Presets
  readonly loops: Loops
  readonly sounds: CatalogueSounds
}

const answer = answering<LoopParts>()

/** Loops, whose audio comes in any tempo and key. */
export const loopRoutes = [
  answer(calls.search, async ({ view }, { user }, { accounts, loops }) => {
    // Has to come first, since it throws for a user who may not see the view.
    checkView(view, user, accounts)
    return loops.view(view, user.id)
  }),

  answer(calls.loop, async ({ id }, { user }, { loops }) => open(loops, id, user.id).row),

  answer(calls.content, async ({ loopId }, { user }, { loops, presets }) =>
    describeContent(open(loops, loopId, user.id), presets),
  ),

  answering<LoopParts>({ config: { access: 'anybody' } })(
    publishedContent,
    async ({ loopId }, _request, { loops, presets }) => describeContent(open(loops, loopId), presets),
  ),

  answer(calls.audio, async ({ loopId, tempoAndChord }, { user }, { loops, sounds }, reply) => {
    // '133_F#m' gives tempo '133' and chord 'F#m'; '0_' gives '0' and an empty chord. Text that
    // does not fit leaves the tempo undefined, which readTempo refuses.
    const [, tempo, chord = ''] = /^(\d+)_(.*)$/.exec(tempoAndChord) ?? []
    const fitting = { tempo: readTempo(tempo), chord }
    return sounds.send(reply, await sounds.getLoop(open(loops, loopId, user.id), fitting, reply.raw))
  }),

  answer(calls.order, async (_, { user }, { loops, sounds }) => {
    sounds.prepare()
    return { loopOrder: orderLoops([...loops.view('user', user.id), ...loops.view('public', user.id)]) }
  }),

  answer(calls.recommendations, async ({ loopIds, count }, { user }, { loops }) => {
    // Ids that lead to no loop for this user are left out, so an outdated id does not fail the
    // request.
    const used = collect(loopIds.split(','), (loopId) => loops.find(loopId, user.id)?.row)
    return { loopIds: recommendLoops(loops.view('public', user.id), used, count) }
  }),

  answer(contentCalls.addLoop, async (sent, { user }, parts, { raw }) => {
    const { projects, contents, loops, sounds } = parts
    const { projectId, loopId, journalReferenceId: reference, bpm = '0', chord = '' } = sent
    // Membership is checked before the reference is looked up, so nobody else learns of the
    // project's files. A reference that is known already is answered with its file, without making
    // the sound again, which lets clients repeat a request.
    projects.open(projectId, user.id)
    const known = contents.findByReference(projectId, reference)
    if (known) return { blobId: known.id }
    const loop = open(loops, loopId, user.id)
    const file = await sounds.copyLoop(loop, { tempo: readTempo(bpm), chord }, raw)
    // It took a while: the project may have been deleted.
    projects.open(projectId, user.id)
    return { blobId: await contents.keepFile({ projectId, kind: 'track', reference }, file) }
  }),
]

/**
 * A loop of another user is reported just like one that does not exist.
 */
const open = (loops: Loops, id: string, userId?: number): SeedLoop =>
  found(loops.find(id, userId), 'There is no such loop.')

function describeContent({ row, parts }: SeedLoop, presets: Presets): LoopContent {
  const [part] = parts ?? []
  // Notes exist for rows of kind 2, and they are taken from the first part alone.
  if (row[2] !== 2 || !part) throw new ServiceError('NotFoundException', 'This loop has no notes.')
  const { channelParams, ...preset } = presets.describe(part.presetId)
  const volume = part.volume ?? 0
  // The part's volume is written last so that it wins over one in the preset's own parameters.
  return { v: 1, preset: { ...preset, channelParams: { ...channelParams, volume } }, noteData: part.notes }
}

/** 0 is a loop's own tempo. */
function readTempo(text = ''): number {
  const tempo = Number(text)
  // Number('') is 0, so without the check for empty text a missing tempo would pass as the loop's
  // own. 10 and 999 are accepted, 9 and 1000 are not.
  if (text !== '' && (tempo === 0 || (tempo >= 10 && tempo < 1000))) return tempo
  throw new ServiceError('BadRequestException', 'A tempo is 0 or a whole number from 10 to 999.')
}
