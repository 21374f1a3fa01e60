import { type Command, empty, program, traverseCommand } from '@quavella/freedux/Command'
import { AttemptCommand } from '@quavella/freedux/meta_commands'
import type { BaseStore } from '@quavella/freedux/Store'
import type { PersistLevel } from '@quavella/freedux/StoreHistoryManager'
import { Logger } from '@quavella/qlogger/Logger'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import { ignored } from '@quavella/qutils/promises'
import { GetProject } from '../project_management/commands/projectCommands.ts'
import type { ResourceKind } from './ResourceKind.ts'
import { SetResource } from './ResourcesState.ts'

const logger = new Logger('ResourceLoaderService', { scope: 'ACP' })

/** Milliseconds from one change of the project to the next, which takes in all that has arrived meanwhile. */
const gathering = 50
/** A song's samples lie on the device by the hundred. To take them all in at one go would hold up the page. */
const mostAtOnce = 24

interface Arrival {
  readonly command: Command<unknown>
  readonly level: PersistLevel
  readonly onSettled: () => void
}

/** Puts resources into the project that they are for, while it is open. */
export class Arrivals {
  private readonly store: BaseStore
  private waiting: Arrival[] = []
  private timer: ReturnType<typeof setTimeout> | undefined
  private lastChange = Number.NEGATIVE_INFINITY

  constructor(store: BaseStore) {
    this.store = store
  }

  add<Resource extends LoadableResource>(
    kind: ResourceKind<Resource>,
    projectId: string,
    resource: Resource,
    { level, onSettled }: Pick<Arrival, 'level' | 'onSettled'>,
  ): void {
    const put = empty.bind(() => kind.toCommand(resource)).andThen(new SetResource(resource))
    // What the project can't take in must not keep the others out of it.
    const command = new AttemptCommand(inProject(projectId, put), (error) => {
      logger.error(`The project could not take in ${resource.id}`, error)
      return empty
    })
    this.waiting.push({ command, level, onSettled })
    this.timer ??= this.settleSoon()
  }

  dispose(): void {
    clearTimeout(this.timer)
  }

  /** The first after a while goes in at once: a new instrument waits for its key map, and then for its samples. */
  private settleSoon(): ReturnType<typeof setTimeout> {
    const rest = this.lastChange + gathering - performance.now()
    return setTimeout(() => this.settle(), Math.max(0, rest))
  }

  private async settle(): Promise<void> {
    this.lastChange = performance.now()
    const arrivals = this.waiting
    this.waiting = []
    for (const run of splitIntoChanges(arrivals)) {
      const [{ level }] = run
      await ignored(
        this.store.perform(
          traverseCommand(run, ({ command }) => command),
          level,
        ),
      )
      for (const { onSettled } of run) onSettled()
    }
    this.timer = this.waiting.length > 0 ? this.settleSoon() : undefined
  }
}

/** Does nothing when another project is open. */
export const inProject = (projectId: string, command: Command<unknown>): Command<void> =>
  program(function* () {
    const { id } = yield* new GetProject()
    if (id === projectId) yield* command
  })

/** The arrivals in their order, in runs that can go in together. */
function splitIntoChanges(arrivals: readonly Arrival[]) {
  const runs: [Arrival, ...Arrival[]][] = []
  for (const arrival of arrivals) {
    const last = runs.at(-1)
    if (last && last.length < mostAtOnce && last[0].level === arrival.level) last.push(arrival)
    else runs.push([arrival])
  }
  return runs
}
