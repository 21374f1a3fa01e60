import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import { ServiceError } from '../requests/ServiceError.ts'
import type { SoundTasks } from './soundTasks.ts'

/** What a worker is asked to make, and where to put it. */
export interface Order<Name extends keyof SoundTasks = keyof SoundTasks> {
  readonly name: Name
  readonly task: Parameters<SoundTasks[Name]>[0]
  readonly path: string
}

/** Empty when the sound is there. */
export interface Answer {
  readonly message?: string
  readonly code?: string
}

interface Job {
  readonly order: Order
  readonly isWanted: () => boolean
  readonly resolve: () => void
  readonly reject: (error: Error) => void
}

/** One processor stays free for answers. */
const mostWorkers = Math.max(1, Math.min(4, availableParallelism() - 1))
/** Milliseconds after which a worker without work ends; it takes a moment to start. */
const longestIdleness = 600_000

/** Makes sounds beside the thread that answers requests, a few at a time. */
export class SoundWorkers {
  readonly #waiting: Job[] = []
  readonly #idle = new Set<Worker>()
  readonly #workers = new Set<Worker>()
  readonly #jobs = new Map<Worker, Job>()

  /** Fails when the sound can't be made, or when nobody wants it any more as its turn comes. */
  make<Name extends keyof SoundTasks>(order: Order<Name>, isWanted = () => true): Promise<void> {
    return new Promise((resolve, reject) => {
      this.#waiting.push({ order: order as Order, isWanted, resolve, reject })
      this.#startNext()
    })
  }

  /** Has a worker ready for the first sound. */
  warmUp() {
    if (this.#workers.size === 0) this.#idle.add(this.#start())
  }

  async close() {
    for (const { reject } of this.#waiting.splice(0)) reject(new Error('The service stops.'))
    await Promise.all(Array.from(this.#workers, (worker) => worker.terminate()))
  }

  #startNext() {
    const [idle] = this.#idle
    const job = idle || this.#workers.size < mostWorkers ? this.#waiting.shift() : undefined
    if (!job) return
    if (job.isWanted()) {
      const worker = idle ?? this.#start()
      this.#idle.delete(worker)
      this.#jobs.set(worker, job)
      worker.postMessage(job.order)
    } else job.reject(new ServiceError('BadRequestException', 'Nobody waits for this sound any more.'))
    this.#startNext()
  }

  #start(): Worker {
    const worker = new Worker(new URL('./soundWorker.ts', import.meta.url), { stdout: true })
    // What the app would log is not read.
    worker.stdout.resume()
    this.#workers.add(worker)
    const rest = setTimeout(() => {
      if (this.#jobs.has(worker)) rest.refresh()
      else this.#dismiss(worker)
    }, longestIdleness).unref()
    const finish = ({ message, code }: Answer) => {
      const job = this.#jobs.get(worker)
      this.#jobs.delete(worker)
      if (message === undefined) job?.resolve()
      else job?.reject(Object.assign(new Error(message), { code }))
    }
    worker
      .on('message', (answer: Answer) => {
        finish(answer)
        this.#idle.add(worker)
        rest.refresh()
        this.#startNext()
      })
      .on('error', ({ message }: Error) => finish({ message }))
      .on('exit', () => {
        finish({ message: 'The work was broken off.' })
        this.#dismiss(worker)
        this.#startNext()
      })
    return worker
  }

  #dismiss(worker: Worker) {
    this.#workers.delete(worker)
    this.#idle.delete(worker)
    return worker.terminate()
  }
}
