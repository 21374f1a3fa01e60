import {
  type StretchTask as Answer,
  stretchCalls as calls,
  storagePrefix,
} from '@quavella/qv_api_client/contract/content'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { StoredFiles } from '../content/StoredFiles.ts'
import type { Uploads } from '../content/Uploads.ts'
import { answering } from '../requests/answering.ts'
import { ServiceError } from '../ServiceError.ts'
import type { StretchTask, StretchTasks } from './StretchTasks.ts'

/** More than from the slowest song to the fastest. */
const mostRatio = 16
const isRatio = (ratio: number) => ratio >= 1 / mostRatio && ratio <= mostRatio

export interface StretchParts {
  readonly uploads: Uploads
  readonly files: StoredFiles
  readonly tasks: StretchTasks
}

/** Changes length and pitch of what users have recorded. */
export function stretchRoutes(service: FastifyInstance, { uploads, files, tasks }: StretchParts) {
  const answer = answering(service)

  const describe = (task: StretchTask, { origin }: FastifyRequest): Answer => {
    const { id, created } = task
    const isFinished = advance(task)
    const resultUrl = isFinished ? origin + pathTo(calls.result.path, { id }) : null
    return { id, status: isFinished ? 'FINISHED' : 'PENDING', resultUrl, created }
  }
  const advance = (task: StretchTask) => {
    try {
      return tasks.advance(task)
    } catch (error) {
      // The app would go on asking after any other answer.
      throw new ServiceError('ConflictException', (error as Error).message)
    }
  }
  const find = (id: string, { user }: FastifyRequest) => {
    const task = tasks.find(id, user.id)
    if (task) return task
    throw new ServiceError('NotFoundException', 'There is no such task.')
  }

  answer(calls.start, async ({ sourceUrl, timeRatio, frequencyRatio, maxDuration }, request) => {
    if (!isRatio(timeRatio) || !isRatio(frequencyRatio)) {
      throw new ServiceError('BadRequestException', `A ratio is from 1/${mostRatio} to ${mostRatio}.`)
    }
    const name = sourceUrl.startsWith(storagePrefix) ? sourceUrl.slice(storagePrefix.length) : ''
    const upload = uploads.findComplete(request.user.id, name)
    if (!upload) throw new ServiceError('BadRequestException', 'There is no complete upload of this name.')
    const stretching = { uploadId: upload.id, timeRatio, frequencyRatio, maxDuration }
    return describe(tasks.start(request.user.id, stretching), request)
  })

  answer(calls.poll, async ({ taskId }, request) => describe(find(taskId, request), request))

  answer(calls.result, async ({ id }, request, reply) => {
    if (!advance(find(id, request))) throw new ServiceError('NotFoundException', 'It is not finished yet.')
    return reply
      .type('audio/ogg')
      .header('X-Content-Type-Options', 'nosniff')
      .sendFile(id, files.folder, { contentType: false })
  })
}
