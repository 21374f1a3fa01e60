import type { SomeInterpreter } from './Interpreter.ts'
import type { Invariant } from './Invariant.ts'
import type { Marshaller } from './Marshaller.ts'
import type { SideEffectHandler } from './SideEffectHandler.ts'
import type { BaseStore } from './Store.ts'

/** Works for its slice in the background. */
export interface Service {
  init(store: BaseStore): Promise<void>
  /** Releases subscriptions and timers. */
  dispose(): Promise<void>
}

/** The entry to its slice for screens and other callers; starts when the slice's services are ready. */
export type Controller = Service

let slicesMade = 0

/** One feature module of the store. */
export abstract class Slice {
  readonly subStates: readonly object[] = []
  readonly interpreters: readonly SomeInterpreter[] = []
  readonly sideEffectHandlers: readonly SideEffectHandler[] = []
  readonly invariants: readonly Invariant[] = []
  readonly services: readonly Service[] = []
  readonly controllers: readonly Controller[] = []
  private readonly number = ++slicesMade
  private state: 'constructed' | 'initialized' | 'disposed' = 'constructed'

  /** The journal forms of all journaled commands that the interpreters handle: none that works is left out. */
  get marshallers(): readonly Marshaller[] {
    const commands = this.interpreters.flatMap(({ handlers }) => [...handlers.keys()])
    return commands.flatMap((type) => ('marshaller' in type ? (type.marshaller as Marshaller) : []))
  }

  async init(store: BaseStore): Promise<void> {
    const name = this.constructor.name
    if (this.state === 'disposed') throw new Error(`Slice ${name} has already been disposed ${this.number}`)
    if (this.state === 'initialized') throw new Error(`Slice ${name} is already initialized ${this.number}`)
    await forAll(this.services, (service) => service.init(store))
    await forAll(this.controllers, (controller) => controller.init(store))
    this.state = 'initialized'
  }

  async dispose(): Promise<void> {
    await forAll(this.services, (service) => service.dispose())
    await forAll(this.controllers, (controller) => controller.dispose())
    this.state = 'disposed'
  }

  getController<Wanted extends Controller>(
    type: abstract new (...args: never[]) => Wanted,
  ): Wanted | undefined {
    return this.controllers.find((controller) => controller instanceof type) as Wanted | undefined
  }
}

/** Starts the work for all items at once and waits until all have ended; then the first failure counts. */
export async function forAll<Item>(
  items: readonly Item[],
  work: (item: Item) => Promise<void>,
): Promise<void> {
  const running = items.map(async (item) => work(item))
  await Promise.allSettled(running)
  await Promise.all(running)
}
