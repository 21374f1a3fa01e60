import type { FlatDifference, FlatProject } from './FlatProject.ts'

/** Everything the engine can be asked. Each command is answered by one `CommandResult` of its transaction. */
export type FlatCommand = { readonly transaction: number } & (
  | RuntimeCommand
  | TransportCommand
  | NoteCommand
  | InputCommand
  | RenderCommand
)

/** A runtime plays one project. Commands for an unknown runtime fail, except `RuntimeDispose`. */
interface ForRuntime {
  readonly runtime: number
}

type RuntimeCommand = ForRuntime &
  (
    | {
        readonly type: 'RuntimeCreate'
        /** The runtime whose position this one takes over; its own seeks and cycle then count for nothing. */
        readonly follows?: number | undefined
      }
    /** Fades out what still sounds. */
    | { readonly type: 'RuntimeDispose' }
    | { readonly type: 'ProjectLoad'; readonly project: FlatProject }
    | { readonly type: 'ProjectChange'; readonly difference: FlatDifference }
  )

type TransportCommand = ForRuntime &
  (
    | { readonly type: 'TransportPlay' }
    /** Also ends a take. */
    | { readonly type: 'TransportPause' }
    | { readonly type: 'TransportSeek'; readonly position: number }
    | {
        readonly type: 'TransportSetCycleMode'
        readonly enabled: boolean
        readonly startBeat: number
        readonly endBeat: number
      }
    /** Starts the transport at `position` seconds with one stream for each track whose input route records. */
    | { readonly type: 'TransportRecord'; readonly position: number }
  )

type NoteCommand = ForRuntime &
  (
    | {
        readonly type: 'UserStartNote'
        readonly track: number
        readonly note: number
        readonly pitch: number
        readonly velocity: number
      }
    /** Stop type 0 releases the note, 1 cuts it. An unknown note is no error. */
    | {
        readonly type: 'UserStopNote'
        readonly track: number
        readonly note: number
        readonly stopType: number
      }
    /** What somebody may press next sounds at once: any key of this track, with this velocity. */
    | {
        readonly type: 'UserSetKeys'
        readonly keys: { readonly track: number; readonly velocity: number } | undefined
      }
  )

type InputCommand = ForRuntime & { readonly track: number } & (
    | {
        readonly type: 'InputRouteSet'
        readonly record: boolean
        readonly monitored: boolean
        readonly wires: readonly { readonly source: number; readonly destination: number }[]
      }
    | { readonly type: 'InputRouteRemove' }
  )

/** Offline engines only. */
type RenderCommand = ForRuntime &
  (
    | {
        readonly type: 'RenderStart'
        /** Seconds of the project. */
        readonly start: number
        readonly end: number
        readonly blockFrames: number
      }
    /** Answered with a `RenderedBlock`: the span first, then the effects' tail. */
    | { readonly type: 'RenderNext' }
  )
