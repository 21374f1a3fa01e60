/*
 * Has the service change the length and pitch of a sound, and waits for the result. A job is
 * started with one request and then asked after at growing intervals, until it is finished, has
 * failed or is cancelled. The finished job names the address from which the bytes are downloaded.
 * One signal cancels the start, the waiting and the download, and progress is reported in two
 * parts, one for the job and one for the download.
 */
import {
  ConflictException,
  NotFoundException,
  ServiceNotAvailableException,
} from '@quavella/qapirequest/ApiException'
import type { CompositeProgress } from '@quavella/qapirequest/CompositeProgress'
import { ProgressTimer } from '@quavella/qapirequest/ProgressTimer'
import { CanceledError } from '@quavella/qapirequest/RemoteException'
import { NoRetry } from '@quavella/qapirequest/Retry'
import { integer, type MembersOf, optional, type ReadBy, record, text } from '@quavella/qutils/codecs'
import { pause } from '@quavella/qutils/pause'
import { type StretchTask, stretchCalls } from '@quavella/qv_api_client/contract/content'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'

/**
 * Status and address may be absent: a job without a status counts as still running.
 */
const task1 = record({
  id: text,
  status: optional(text),
  resultUrl: optional(text),
  created: integer,
} satisfies MembersOf<StretchTask>)
type Task1 = ReadBy<typeof task1>

/**
 * The members are spread into the request as they are, so renaming one changes what the service
 * receives.
 */
export interface Ratios {
  /** The new duration divided by the old one. */
  readonly timeRatio: number
  readonly frequencyRatio: number
}

/**
 * Sent along as the limit; the length of the sound is not checked here.
 */
const longestSeconds = 600

/** In milliseconds; most jobs take seconds. */
const expectedDuration = 18_000

/** How often to ask after a job, and after which waits in seconds; then once a minute. */
const schedule = [
  [10, 1],
  [5, 2],
  [8, 3],
  [4, 5],
  [6, 10],
  [4, 30],
].flatMap(([times = 0, seconds = 0]) => Array<number>(times).fill(seconds))

/**
 * The status code is 0 because the job has failed, not an HTTP request.
 */
const failure = (message: string) =>
  new ServiceNotAvailableException({
    message,
    uri: '',
    statusCode: 0,
  })

/** Lets the service stretch and transpose audio. */
export class ProcessClient extends ServiceApi {
  /** Takes the address of an upload, and gives the sound as OGG. */
  async timestretch2AndWait(
    sourceUrl: string,
    ratios: Ratios,
    progress: CompositeProgress,
    cancelToken: AbortSignal,
  ): Promise<Uint8Array<ArrayBuffer>> {
    // Both are added before the work starts, so the total includes the download from the
    // beginning.
    const [job, download] = [progress.add('job'), progress.add('download')]
    const finished = this.timestretch2(sourceUrl, ratios, cancelToken)
    // The job reports no progress of its own, so it is estimated from the expected duration. For
    // that the promise must not be awaited before this line.
    new ProgressTimer(expectedDuration, job.progressRatio).follow(finished)
    const { resultUrl } = await finished
    // A job can be finished and still lack an address, which counts as a failure.
    if (!resultUrl) throw failure('task failed')
    const { data } = await this.client.request(resultUrl, {
      responseType: 'bytes',
      idempotent: true,
      cancelToken,
      onProgress: download.progressRatio,
    })
    return data
  }

  private async timestretch2(sourceUrl: string, ratios: Ratios, cancelToken: AbortSignal): Promise<Task1> {
    const fields = { sourceUrl, destinationFormat: 'ogg', maxDuration: longestSeconds, ...ratios } as const
    // Only the id is used, so even a job that is done at once is first asked after a second later.
    const { id } = await this.ask(stretchCalls.start, fields, task1, { idempotent: true, cancelToken })
    for (let polls = 0; ; polls++) {
      // The first ten waits take 1 second and the next five 2. The 37 entries add up to 244
      // seconds, and from then on it is 60 each time, with no limit on the number of polls.
      await pause((schedule[polls] ?? 60) * 1000, cancelToken)
      // Keeps a job that was cancelled during the wait from being asked after once more.
      if (cancelToken.aborted) throw new CanceledError()
      const task = await this.pollTask1(id, cancelToken)
      if (task.status === 'FINISHED') return task
      if (task.status === 'ERROR') throw failure('task failed')
    }
  }

  private async pollTask1(taskId: string, cancelToken: AbortSignal): Promise<Task1> {
    try {
      return await this.ask(stretchCalls.poll, { taskId }, task1, { retry: new NoRetry(), cancelToken })
    } catch (error) {
      // Conflicts and unknown jobs become the same kind of failure as a job that went wrong. Other
      // errors pass unchanged, and they too end the waiting.
      if (error instanceof ConflictException) throw failure(error.message)
      throw error instanceof NotFoundException ? failure('') : error
    }
  }
}
