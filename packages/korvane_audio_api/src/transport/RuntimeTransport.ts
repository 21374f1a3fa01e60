/*
 * Sends transport commands for one runtime and turns the engine's reports about it into states.
 * `playing` holds what was last asked for, and `follow` drops reports that disagree with it. Those
 * that agree go out through `states`, held back by a timer if their sound is yet to be heard.
 */
import { TransportState } from '@quavella/acp/audio/state/TransportState'
import type { TransportReport } from '@quavella/korvane_flat/FlatEvent'
import { filter, Subject, type Subscription } from 'rxjs'
import type { EngineHost } from '../EngineHost.ts'
import type { EngineInvoker, EngineRequest } from '../EngineInvoker.ts'

/** The transport of one runtime of the live engine. */
export class RuntimeTransport {
  /** What the engine reports, at the moment at which it is heard. */
  readonly states = new Subject<TransportState>()
  private readonly runtime: number
  private readonly engine: EngineInvoker
  private readonly host: Pick<EngineHost, 'heardAt'>
  private readonly subscription: Subscription
  /** As last asked for. The engine never starts or stops by itself. */
  playing = false
  /**
   * The timer of a state that waits to be heard. There is at most one, as a newer accepted report
   * replaces it.
   */
  private unheard: ReturnType<typeof setTimeout> | undefined

  constructor(runtime: number, engine: EngineInvoker, host: Pick<EngineHost, 'heardAt'>) {
    this.runtime = runtime
    this.engine = engine
    this.host = host
    // The engine's events cover all its runtimes, so reports about others are filtered out.
    this.subscription = engine.events
      .pipe(filter((event) => event.type === 'TransportReport' && event.runtime === runtime))
      .subscribe({
        next: (event) => this.follow(event as TransportReport),
        complete: () => this.states.complete(),
      })
  }

  /** From now on, reports that say otherwise are out of date. */
  expect(playing: boolean): void {
    this.playing = playing
    // A state still waiting belongs to the time before this request and would show up after it.
    clearTimeout(this.unheard)
  }

  play(): Promise<void> {
    return this.start({ type: 'TransportPlay', runtime: this.runtime })
  }

  /** Starts at this second and records the tracks whose input routes say so. */
  record(position: number): Promise<void> {
    return this.start({ type: 'TransportRecord', runtime: this.runtime, position })
  }

  async pause(): Promise<void> {
    this.expect(false)
    await this.engine.invoke({ type: 'TransportPause', runtime: this.runtime })
  }

  /**
   * Takes seconds, and leaves `playing` alone: a jump neither starts nor stops, so the report
   * about it still agrees.
   */
  async seek(position: number): Promise<void> {
    await this.engine.invoke({ type: 'TransportSeek', runtime: this.runtime, position })
  }

  /**
   * The range is in beats, unlike the seconds of `seek` and `record`.
   */
  async setCycle(enabled: boolean, startBeat: number, endBeat: number): Promise<void> {
    const { runtime } = this
    await this.engine.invoke({ type: 'TransportSetCycleMode', runtime, enabled, startBeat, endBeat })
  }

  dispose(): void {
    clearTimeout(this.unheard)
    this.subscription.unsubscribe()
    this.states.complete()
  }

  private async start(request: EngineRequest): Promise<void> {
    // Set before the command goes out, because a report may come before its answer and would be
    // dropped.
    this.expect(true)
    try {
      await this.engine.invoke(request)
    } catch (error) {
      // After a failure, reports of a stopped transport must count again. The caller still gets
      // the error.
      this.playing = false
      throw error
    }
  }

  private follow({ position, playing, buffering, time }: TransportReport): void {
    if (playing !== this.playing) return
    clearTimeout(this.unheard)
    // While paused or buffering there is no sound to wait for, so the state is stamped with the
    // present and passed on at once.
    const sounds = playing && !buffering
    const positionTimestamp = sounds ? this.host.heardAt(time) : Date.now()
    const state = new TransportState({ lastKnownPosition: position, playing, buffering, positionTimestamp })
    const wait = positionTimestamp - Date.now()
    // If the sound is heard 40 ms from now, the state follows in 40 ms. Less than 1 ms, or a
    // moment already past, goes out directly.
    if (wait < 1) this.states.next(state)
    else this.unheard = setTimeout(() => this.states.next(state), wait)
  }
}
