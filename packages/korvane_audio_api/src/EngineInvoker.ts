import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { CommandResult, FlatEvent, RenderedBlock } from '@quavella/korvane_flat/FlatEvent'
import { Logger } from '@quavella/qlogger/Logger'
import { type Observable, Subject, type Subscription } from 'rxjs'
import type { EngineLink } from './EngineHost.ts'

const logger = new Logger('EngineInvoker')

/** The runtime of the open project. */
export const projectRuntime = 1

/** A command as its sender writes it. */
export type EngineRequest<Command = FlatCommand> = Command extends FlatCommand
  ? Omit<Command, 'transaction'>
  : never

/** What the engine says unasked. */
export type EngineNotice = Exclude<FlatEvent, CommandResult>

/** Sends commands to one engine and waits for the answer to each. */
export class EngineInvoker {
  /** Completes when the engine has ended, for whatever reason. */
  readonly events: Observable<EngineNotice>
  private readonly notices = new Subject<EngineNotice>()
  private readonly link: EngineLink
  private readonly waiting = new Map<number, PromiseWithResolvers<RenderedBlock | undefined>>()
  private readonly subscription: Subscription
  private transactions = 0
  /** Why nothing answers any more. */
  private ended: Error | undefined

  constructor(link: EngineLink) {
    this.link = link
    this.events = this.notices
    this.subscription = link.events.subscribe({
      next: (event) => {
        if (event.type === 'CommandResult') this.settle(event)
        else this.notices.next(event)
      },
      error: (error) => {
        logger.error('The sound engine has broken down', error)
        this.end(error instanceof Error ? error : new Error(String(error)))
      },
      complete: () => this.end(new Error('The sound engine has been closed')),
    })
  }

  /** Completes when the engine has done it, and fails with its error. */
  invoke(request: EngineRequest): Promise<RenderedBlock | undefined> {
    if (this.ended) return Promise.reject(this.ended)
    const transaction = ++this.transactions
    const answer = Promise.withResolvers<RenderedBlock | undefined>()
    this.waiting.set(transaction, answer)
    this.link.send({ ...request, transaction } as FlatCommand)
    return answer.promise
  }

  dispose(): void {
    this.subscription.unsubscribe()
    this.end(new Error('The sound engine has been closed'))
    this.link.close()
  }

  private settle({ transaction, error, block }: CommandResult): void {
    const answer = this.waiting.get(transaction)
    this.waiting.delete(transaction)
    if (error === undefined) answer?.resolve(block)
    else answer?.reject(new Error(error))
  }

  private end(reason: Error): void {
    this.ended ??= reason
    for (const answer of this.waiting.values()) answer.reject(reason)
    this.waiting.clear()
    this.notices.complete()
  }
}
