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
  /** As many of these turns are kept for work that is urgent. */
  readonly kept?: number
}

/** More comes first: nobody has missed the result, it is missing where somebody looks, somebody waits for it. */
export const urgency = { none: 0, missed: 1, awaited: 2 }

/** Makes something of projects, a few at a time, beside the thread that answers requests. */
export class ProjectWorkers {
  readonly #dataFolder: string
  readonly #work: Work
  readonly #waiting = new Map<string, number>()
  readonly #workers = new Map<string, Worker>()
  /** Who waits for the end of a project's turn. */
  readonly #ends = new Map<string, PromiseWithResolvers<void>>()

  constructor(dataFolder: string, work: Work) {
    this.#dataFolder = dataFolder
    this.#work = work
  }

  /** What is edited until the project's turn comes is in the result. */
  request(projectId: string, how = urgency.none) {
    this.#waiting.set(projectId, Math.max(how, this.#waiting.get(projectId) ?? how))
    this.#startNext()
  }

  /** Done when the project has had a turn. */
  make(projectId: string): Promise<void> {
    const end = this.#ends.get(projectId) ?? Promise.withResolvers<void>()
    this.#ends.set(projectId, end)
    this.request(projectId, urgency.awaited)
    return end.promise
  }

  /** Answers whether the project is at work; if it still waits, it does so no less urgently from now on. */
  hasten(projectId: string, how: number): boolean {
    if (this.#waiting.has(projectId)) this.request(projectId, how)
    return this.isAtWork(projectId)
  }

  isAtWork(projectId: string): boolean {
    return this.#waiting.has(projectId) || this.#workers.has(projectId)
  }

  /** Drops what waits; the next request for it makes up for that. */
  async close() {
    this.#waiting.clear()
    await Promise.all(Array.from(this.#workers.values(), (worker) => worker.terminate()))
    for (const { resolve } of this.#ends.values()) resolve()
  }

  #startNext() {
    const { result, script, most, kept = 0 } = this.#work
    // One that has its turn waits until that is over.
    const ready = [...this.#waiting].filter(([id]) => !this.#workers.has(id))
    const [next] = ready.sort(([, one], [, other]) => other - one)
    if (!next) return
    const [projectId, how] = next
    if (this.#workers.size >= (how > urgency.none ? most : Math.max(1, most - kept))) return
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
        this.#ends.get(projectId)?.resolve()
        this.#ends.delete(projectId)
        this.#startNext()
      })
    this.#startNext()
  }
}
