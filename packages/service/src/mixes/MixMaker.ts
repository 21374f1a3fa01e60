import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'

/** What a worker is started with. */
export interface MixTask {
  readonly dataFolder: string
  readonly projectId: string
}

/** Half of the processors stay free for answers, snapshots and loops. */
const mostWorkers = Math.max(1, Math.floor(availableParallelism() / 2))

/** Mixes projects a few at a time, beside the thread that answers requests. */
export class MixMaker {
  readonly #dataFolder: string
  readonly #waiting = new Set<string>()
  readonly #workers = new Map<string, Worker>()

  constructor(dataFolder: string) {
    this.#dataFolder = dataFolder
  }

  /** What is edited until the project's turn comes is in the mix. */
  request(projectId: string) {
    this.#waiting.add(projectId)
    this.#startNext()
  }

  isAtWork(projectId: string): boolean {
    return this.#waiting.has(projectId) || this.#workers.has(projectId)
  }

  /** Drops what waits; whoever asks for its mix next makes up for it. */
  async close() {
    this.#waiting.clear()
    await Promise.all(Array.from(this.#workers.values(), (worker) => worker.terminate()))
  }

  #startNext() {
    // One that is being mixed waits until that is done.
    const projectId = [...this.#waiting].find((id) => !this.#workers.has(id))
    if (projectId === undefined || this.#workers.size >= mostWorkers) return
    this.#waiting.delete(projectId)
    const workerData: MixTask = { dataFolder: this.#dataFolder, projectId }
    // What the app would log of each odd edit is not read.
    const worker = new Worker(new URL('./mixWorker.ts', import.meta.url), { workerData, stdout: true })
    worker.stdout.resume()
    this.#workers.set(projectId, worker)
    worker
      .on('error', ({ stack }: Error) => {
        console.error(`The mix of project ${projectId} failed: ${stack?.replaceAll(/\s*\n\s*/g, ' ')}`)
      })
      .on('exit', () => {
        this.#workers.delete(projectId)
        this.#startNext()
      })
    this.#startNext()
  }
}
