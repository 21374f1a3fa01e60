import { availableParallelism } from 'node:os'
import { hour } from '@quavella/qutils/durations'
import { ProjectWorkers } from '../journal/ProjectWorkers.ts'
import type { Database } from '../storage/Database.ts'

/** Half of the processors stay free for answers, snapshots and loops. */
const most = Math.max(2, Math.floor(availableParallelism() / 2))
/** Milliseconds for which a song has been left alone when it is mixed unasked, and after which it is mixed anyway. */
const [quiet, longest] = [60_000, 600_000]

interface Plan {
  readonly begun: number
  readonly timer: NodeJS.Timeout
}

/** Mixes projects a few at a time. */
export class MixMaker extends ProjectWorkers {
  readonly #plans = new Map<string, Plan>()

  constructor(database: Database, dataFolder: string) {
    const script = new URL('./mixWorker.ts', import.meta.url)
    super(database, dataFolder, { result: 'mix', script, most, kept: 1, longest: hour })
  }

  /** Nobody waits yet: who works on a song leaves it again and again, and one mix in the end will do. */
  plan(projectId: string) {
    const plan = this.#plans.get(projectId)
    if (!plan) {
      const timer = setTimeout(() => this.request(projectId), quiet).unref()
      this.#plans.set(projectId, { begun: Date.now(), timer })
    } else if (Date.now() - plan.begun < longest) plan.timer.refresh()
  }

  isPlanned(projectId: string): boolean {
    return this.#plans.has(projectId)
  }

  override request(projectId: string, urgency?: number) {
    this.#drop(projectId)
    super.request(projectId, urgency)
  }

  #drop(projectId: string) {
    clearTimeout(this.#plans.get(projectId)?.timer)
    this.#plans.delete(projectId)
  }

  override close(): Promise<void> {
    for (const projectId of this.#plans.keys()) this.#drop(projectId)
    return super.close()
  }
}
