import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent, TransportReport } from '@quavella/korvane_flat/FlatEvent'
import type { FlatProject } from '@quavella/korvane_flat/FlatProject'
import { changeFlatProject } from './changeFlatProject.ts'

type Command<Type extends FlatCommand['type']> = FlatCommand & { readonly type: Type }

/** Nobody waits for the answer. */
const transaction = 0
/** Its first answer tells that another engine is where the former one was. */
export const takeover = -1

interface Runtime {
  readonly creation: Command<'RuntimeCreate'>
  project?: FlatProject
  cycle?: Command<'TransportSetCycleMode'>
  keys?: Command<'UserSetKeys'>
  readonly routes: Map<number, Command<'InputRouteSet'>>
  /** The user's own, as long as they are held. */
  readonly notes: Set<number>
  playing: boolean
  report?: TransportReport
}

/** What a live engine has been told and still holds, so that another one can take its place. */
export class EngineMemory {
  /** Leaders come before those that follow them. */
  private readonly runtimes = new Map<number, Runtime>()
  /** Nothing rings on either. */
  private silent = true

  note(command: FlatCommand): void {
    const { runtimes } = this
    if (command.type === 'RuntimeCreate') {
      if (!runtimes.has(command.runtime))
        runtimes.set(command.runtime, {
          creation: command,
          routes: new Map(),
          notes: new Set(),
          playing: false,
        })
      return
    }
    const runtime = runtimes.get(command.runtime)
    if (!runtime) return
    switch (command.type) {
      case 'RuntimeDispose':
        for (const [id, { creation }] of runtimes)
          if (id === command.runtime || creation.follows === command.runtime) runtimes.delete(id)
        break
      case 'ProjectLoad':
        runtime.project = command.project
        break
      case 'ProjectChange':
        if (runtime.project) runtime.project = changeFlatProject(runtime.project, command.difference)
        break
      case 'TransportSetCycleMode':
        runtime.cycle = command
        break
      case 'UserSetKeys':
        runtime.keys = command
        break
      case 'InputRouteSet':
        runtime.routes.set(command.track, command)
        break
      case 'InputRouteRemove':
        runtime.routes.delete(command.track)
        break
      case 'UserStartNote':
        runtime.notes.add(command.note)
        break
      case 'UserStopNote':
        runtime.notes.delete(command.note)
        break
      case 'TransportPlay':
      case 'TransportRecord':
        runtime.playing = true
        break
      case 'TransportPause':
        runtime.playing = false
        break
    }
  }

  follow(event: FlatEvent): void {
    if (event.type === 'OutputReport') this.silent = event.silent
    if (event.type !== 'TransportReport') return
    const runtime = this.runtimes.get(event.runtime)
    if (runtime) runtime.report = event
  }

  get sounding(): boolean {
    return !this.silent || this.occupied || [...this.runtimes.values()].some((runtime) => this.moves(runtime))
  }

  /** Whether the user plays, sings or records: no other engine could take over unnoticed. */
  get occupied(): boolean {
    return [...this.runtimes.values()].some(
      ({ playing, report, routes, notes }) =>
        notes.size > 0 ||
        // The end of a take comes before the report that the transport stands.
        [...routes.values()].some(
          ({ record, monitored }) => monitored || (record && (playing || report?.playing)),
        ),
    )
  }

  /** What follows a transport that stands, as a metronome does, stands too. */
  private moves({ playing, creation: { follows } }: Runtime): boolean {
    return playing && (follows === undefined || this.runtimes.get(follows)?.playing === true)
  }

  /** Tells another engine all of it. */
  retell(): readonly FlatCommand[] {
    return [...this.runtimes].flatMap(([runtime, { creation, project, cycle, keys, routes }]) => [
      creation,
      ...(project ? [{ type: 'ProjectLoad', transaction, runtime, project } as const] : []),
      ...(cycle ? [cycle] : []),
      ...(keys ? [keys] : []),
      ...routes.values(),
    ])
  }

  /** Lets it play on from where this one is at that second of its clock, whatever it was told while it got ready. */
  goOn(time: number): readonly FlatCommand[] {
    return [...this.runtimes].flatMap(([runtime, { playing, report }]) => {
      const moves = report?.playing && !report.buffering
      const position = (report?.position ?? 0) + (moves ? Math.max(0, time - report.time) : 0)
      return [
        { type: 'TransportPause', transaction: takeover, runtime } as const,
        { type: 'TransportSeek', transaction, runtime, position } as const,
        ...(playing ? [{ type: 'TransportPlay', transaction, runtime } as const] : []),
      ]
    })
  }

  fadeOut(): readonly FlatCommand[] {
    return Array.from(this.runtimes.keys(), (runtime) => ({ type: 'RuntimeDispose', transaction, runtime }))
  }
}
