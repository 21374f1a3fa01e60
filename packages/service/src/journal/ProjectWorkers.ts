import { Worker } from 'node:worker_threads'

/** What a worker is started with. */
export interface ProjectTask {
  readonly dataFolder: string
  readonly projectId: string
}

interface Work {
  /** What comes of it, for the log. */
  readonly result: string
  /** The module that does it for one project. */
  readonly script: URL
  /** How many projects may have their turn at once. */
  readonly most: number
}

/** Makes something of projects, a few at a time, beside the thread that answers requests. */
export class ProjectWorkers {
  readonly #dataFolder: string
  readonly #work: Work
  readonly #waiting = new Set<string>()
  readonly #workers = new Map<string, Worker>()

  constructor(dataFolder: string, work: Work) {
    this.#dataFolder = dataFolder
    this.#work = work
  }

  /** What is edited until the project's turn comes is in the result. */
  request(projectId: string) {
    this.#waiting.add(projectId)
    this.#startNext()
  }

  isAtWork(projectId: string): boolean {
    return this.#waiting.has(projectId) || this.#workers.has(projectId)
  }

  /** Drops what waits; the next request for it makes up for that. */
  async close() {
    this.#waiting.clear()
    await Promise.all(Array.from(this.#workers.values(), (worker) => worker.terminate()))
  }

  #startNext() {
    const { result, script, most } = this.#work
    // One that has its turn waits until that is over.
    const projectId = [...this.#waiting].find((id) => !this.#workers.has(id))
    if (projectId === undefined || this.#workers.size >= most) return
    this.#waiting.delete(projectId)
    const workerData: ProjectTask = { dataFolder: this.#dataFolder, projectId }
    // What the app would log of each odd edit is not read.
    const worker = new Worker(script, { workerData, stdout: true })
    worker.stdout.resume()
    this.#workers.set(projectId, worker)
    worker
      .on('error', ({ stack }: Error) => {
        console.error(`The ${result} of project ${projectId} failed: ${stack?.replaceAll(/\s*\n\s*/g, ' ')}`)
      })
      .on('exit', () => {
        this.#workers.delete(projectId)
        this.#startNext()
      })
    this.#startNext()
  }
}
