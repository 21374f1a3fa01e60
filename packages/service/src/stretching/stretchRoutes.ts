/*
 * Answers the requests that start a stretch task, poll it and fetch its result. Start checks the
 * ratios and finds the upload before it has the task stored; the other two look a task up by its
 * id and user. Each path then goes through advance, which also sets the work going, so a task left
 * over from an earlier process begins anew when somebody next asks for it.
 */
import {
  type StretchTask as Answer,
  stretchCalls as calls,
  storagePrefix,
} from '@quavella/qv_api_client/contract/content'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import type { FastifyRequest } from 'fastify'
import type { StoredFiles } from '../content/StoredFiles.ts'
import type { Uploads } from '../content/Uploads.ts'
import { answering } from '../requests/answering.ts'
import { found, ServiceError } from '../requests/ServiceError.ts'
import type { StretchTask, StretchTasks } from './StretchTasks.ts'

/** Seconds of a sound, as many as apps ask for: while a long one is stretched, others wait. */
const longest = 600
/** More than from the slowest song to the fastest. */
const mostRatio = 16
/**
 * Both ends count, 0.0625 and 16. NaN fails the comparisons and is refused too.
 */
const isRatio = (ratio: number) => ratio >= 1 / mostRatio && ratio <= mostRatio

interface StretchParts {
  readonly uploads: Uploads
  readonly files: StoredFiles
  readonly tasks: StretchTasks
}

const answer = answering<StretchParts>()

/** Change length and pitch of what users have recorded. */
export const stretchRoutes = [
  answer(
    calls.start,
    async ({ sourceUrl, timeRatio, frequencyRatio, maxDuration }, request, { uploads, tasks }) => {
      if (!isRatio(timeRatio) || !isRatio(frequencyRatio)) {
        throw new ServiceError('BadRequestException', `A ratio is from 1/${mostRatio} to ${mostRatio}.`)
      }
      const name = sourceUrl.startsWith(storagePrefix) ? sourceUrl.slice(storagePrefix.length) : ''
      const upload = uploads.findComplete(request.user.id, name)
      if (!upload) throw new ServiceError('BadRequestException', 'There is no complete upload of this name.')
      const ratios = { timeRatio, frequencyRatio }
      // The capped value is part of what identifies a task: requests for 700 and 900 seconds that
      // are otherwise equal share one task of 600.
      const stretching = { uploadId: upload.id, ...ratios, maxDuration: Math.min(maxDuration, longest) }
      return describe(tasks.start(request.user.id, stretching), request, tasks)
    },
  ),

  answer(calls.poll, async ({ taskId }, request, { tasks }) =>
    describe(find(taskId, request, tasks), request, tasks),
  ),

  answer(calls.result, async ({ id }, request, { files, tasks }, reply) => {
    // Asking for the result is enough to set the work going, even if nobody has polled.
    if (!advance(find(id, request, tasks), tasks))
      throw new ServiceError('NotFoundException', 'It is not finished yet.')
    // With contentType off, sendFile leaves the type set here as it is.
    return reply
      .type('audio/ogg')
      .header('X-Content-Type-Options', 'nosniff')
      .sendFile(id, files.folder, { contentType: false })
  }),
]

/**
 * Somebody else's task is answered like one that doesn't exist.
 */
const find = (id: string, { user }: FastifyRequest, tasks: StretchTasks): StretchTask =>
  found(tasks.find(id, user.id), 'There is no such task.')

function describe(task: StretchTask, { origin }: FastifyRequest, tasks: StretchTasks): Answer {
  const { id, created } = task
  const isFinished = advance(task, tasks)
  const resultUrl = isFinished ? origin + pathTo(calls.result.path, { id }) : null
  return { id, status: isFinished ? 'FINISHED' : 'PENDING', resultUrl, created }
}

/**
 * Turns the remembered reason of a failure into an answer that ends the polling.
 */
function advance(task: StretchTask, tasks: StretchTasks): boolean {
  try {
    return tasks.advance(task)
  } catch (error) {
    // The app would go on asking after any other answer.
    throw new ServiceError('ConflictException', (error as Error).message)
  }
}
