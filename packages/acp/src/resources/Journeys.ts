import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import { TaskAbortedException } from '@quavella/qutils/OrchestratorTask'
import { ignored } from '@quavella/qutils/promises'
import type { TaskOrchestrator } from '@quavella/qutils/TaskOrchestrator'
import type { TaskRetry } from '@quavella/qutils/TaskRetry'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { Transfer } from './ResourceKind.ts'

const toKey = (projectId: string, id: string) => `${projectId}/${id}`

/** A transfer from the moment it is asked for until its outcome stands in the project. */
export class Journey<Resource extends LoadableResource> {
  readonly kind: object
  readonly transfer: Transfer<Resource>
  /** In the latest list of its kind. Of those that wait, the first begins first. */
  place = 0
  /** Whether it would be lost with the app. */
  isAtRisk = false
  /** Whether it need not be kept any more: it was sent, or its resource went out of the project before. */
  isForgotten = false
  private readonly controller = new AbortController()

  constructor(kind: object, transfer: Omit<Transfer<Resource>, 'signal'>) {
    this.kind = kind
    this.transfer = { ...transfer, signal: this.controller.signal }
  }

  get key(): string {
    return toKey(this.transfer.projectId, this.transfer.resource.id)
  }

  /** Whether it knows better where to go. */
  replaces(other: Journey<LoadableResource>): boolean {
    const { serverId } = this.transfer.resource
    return serverId !== undefined && serverId !== other.transfer.resource.serverId
  }

  abort(): void {
    this.controller.abort(new TaskAbortedException())
  }

  /** Does one stage of the work when its turn comes. Fails with a `TaskAbortedException` once aborted. */
  async run<Value>(tasks: TaskOrchestrator, work: () => Promise<Value>, retry?: TaskRetry): Promise<Value> {
    const { signal } = this.transfer
    const id = createUuid()
    const abort = () => ignored(tasks.abort(id))
    const attempt = async (): Promise<readonly [Value]> => {
      signal.throwIfAborted()
      try {
        return [await work()]
      } catch (error) {
        // Requests have an error of their own for it.
        signal.throwIfAborted()
        throw error
      }
    }
    signal.addEventListener('abort', abort)
    try {
      const task = { id, run: attempt, onAbort: () => this.abort() }
      const outcome = await tasks.run(task, { rank: () => this.place, ...(retry && { retry }) })
      signal.throwIfAborted()
      if (!outcome) throw new TaskAbortedException()
      return outcome[0]
    } finally {
      signal.removeEventListener('abort', abort)
    }
  }
}

/** The resources that travel one way. Each travels once, however often it is asked for. */
export class Journeys {
  private readonly present = new Map<string, Journey<LoadableResource>>()

  /** Gives those that are to begin now. Others that still wait go in the order of this list, too. */
  add<Resource extends LoadableResource>(wanted: readonly Journey<Resource>[]): Journey<Resource>[] {
    // What is wanted twice goes where it is wanted first.
    const places = new Map(wanted.map(({ key }, place) => [key, place] as const).reverse())
    return wanted.filter((journey) => {
      const place = places.get(journey.key) as number
      const present = this.present.get(journey.key)
      if (present && !journey.replaces(present)) {
        present.place = place
        return false
      }
      journey.place = place
      present?.abort()
      this.present.set(journey.key, journey)
      return true
    })
  }

  has({ key }: Journey<LoadableResource>): boolean {
    return this.present.has(key)
  }

  isUnderWay(projectId: string, id: string): boolean {
    return this.present.has(toKey(projectId, id))
  }

  isAnyOf(projectId: string): boolean {
    return [...this.present.values()].some(({ transfer }) => transfer.projectId === projectId)
  }

  get areAnyAtRisk(): boolean {
    return [...this.present.values()].some(({ isAtRisk }) => isAtRisk)
  }

  /** Aborts some journeys, and gives them. */
  abort(test: (journey: Journey<LoadableResource>) => boolean): Journey<LoadableResource>[] {
    const aborted = [...this.present.values()].filter(test)
    for (const journey of aborted) {
      journey.abort()
      this.end(journey)
    }
    return aborted
  }

  end(journey: Journey<LoadableResource>): void {
    if (this.present.get(journey.key) === journey) this.present.delete(journey.key)
  }
}
