import { Worker } from 'node:worker_threads'

/** What a worker is started with. */
export interface SnapshotTask {
  readonly dataFolder: string
  readonly projectId: string
}

/** Takes snapshots of projects one after the other, beside the thread that answers requests. */
export class SnapshotMaker {
  readonly #dataFolder: string
  readonly #waiting = new Set<string>()
  #worker: Worker | undefined

  constructor(dataFolder: string) {
    this.#dataFolder = dataFolder
  }

  /** What is edited until the project's turn comes is in the snapshot. */
  request(projectId: string) {
    this.#waiting.add(projectId)
    if (!this.#worker) this.#startNext()
  }

  /** Drops what waits; its next request makes up for it. */
  async close() {
    this.#waiting.clear()
    await this.#worker?.terminate()
  }

  #startNext() {
    const [projectId] = this.#waiting
    this.#worker = undefined
    if (projectId === undefined) return
    this.#waiting.delete(projectId)
    const workerData: SnapshotTask = { dataFolder: this.#dataFolder, projectId }
    // What the app would log of each odd edit is not read.
    const options = { workerData, stdout: true }
    this.#worker = new Worker(new URL('./snapshotWorker.ts', import.meta.url), options)
      .on('error', ({ stack }: Error) => {
        console.error(`The snapshot of project ${projectId} failed: ${stack?.replaceAll(/\s*\n\s*/g, ' ')}`)
      })
      .on('exit', () => this.#startNext())
    this.#worker.stdout.resume()
  }
}
