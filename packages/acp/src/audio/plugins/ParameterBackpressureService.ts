import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { FxParamPath } from '@quavella/qparam/ParamPath'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { ignored } from '@quavella/qutils/promises'
import type { Observable, Subscription } from 'rxjs'
import { SetParam } from '../../project_management/commands/channelCommands.ts'
import { ProjectState } from '../../project_management/ProjectState.ts'
import type { ParameterEvent, PluginEffectEvent } from '../state/PluginEffectEvent.ts'

/** Milliseconds. */
const quietPeriod = 250
const shortestGesture = 10

/** One parameter on its way from the engine into the project. */
interface Writer {
  /** The latest value, until it is written. */
  pending?: SetParam | undefined
  timer?: ReturnType<typeof setTimeout> | undefined
  /** Set while the user holds the parameter. */
  heldSince?: number | undefined
}

/**
 * Writes parameters that change inside the engine into the project: only settled values, since each one
 * is journaled and shared, and none that an automation moves. Only plug-ins change theirs by themselves.
 */
export class ParameterBackpressureService implements Service {
  private readonly events: Observable<PluginEffectEvent>
  private readonly writers = new Map<string, Writer>()
  private store!: BaseStore
  private subscription: Subscription | undefined

  constructor(events: Observable<PluginEffectEvent>) {
    this.events = events
  }

  async init(store: BaseStore): Promise<void> {
    this.store = store
    this.subscription = this.events.subscribe((event) => {
      if (event.type !== 'ProcessorChangedEvent') this.handle(event)
    })
  }

  async dispose(): Promise<void> {
    this.subscription?.unsubscribe()
    for (const { timer } of this.writers.values()) clearTimeout(timer)
  }

  private handle(event: ParameterEvent): void {
    const { channel, effect, param } = event
    const path = new FxParamPath(effect, param)
    const key = `${channel} ${path}`
    const writer = this.writers.get(key) ?? {}
    this.writers.set(key, writer)
    clearTimeout(writer.timer)

    if (event.type === 'ParameterChangedEvent') {
      const write = new SetParam({ channelId: channel, trackId: undefined, path, value: event.value })
      writer.pending = this.isAutomated(write) ? undefined : write
      if (writer.heldSince === undefined) this.writeLater(writer)
    } else if (event.type === 'ParameterGestureBeginEvent') {
      writer.heldSince = performance.now()
    } else {
      const heldFor = performance.now() - (writer.heldSince ?? Number.NEGATIVE_INFINITY)
      writer.heldSince = undefined
      if (heldFor >= shortestGesture) this.write(writer)
      else this.writeLater(writer)
    }
  }

  private writeLater(writer: Writer): void {
    writer.timer = setTimeout(() => this.write(writer), quietPeriod)
  }

  private write(writer: Writer): void {
    const { pending } = writer
    writer.pending = undefined
    // The store logs a failure.
    if (pending && !this.isAutomated(pending)) void ignored(this.store.perform(pending, 'persist'))
  }

  private isAutomated({ channelId, path }: SetParam): boolean {
    if (!(channelId instanceof TrackChannelId)) return false
    const { project } = this.store.get(ProjectState)
    return project.tracks.get(channelId.trackId)?.hasEnabledAutomation(path) ?? false
  }
}
