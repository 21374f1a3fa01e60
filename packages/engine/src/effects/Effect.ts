import type { GlidingGain } from '../dsp/GlidingGain.ts'
import type { Outlet } from '../dsp/reverbs/Outlet.ts'
import type { Stock } from '../dsp/Stock.ts'
import type { Clock } from '../time/Clock.ts'

/**
 * Sound processing of one insert. Parameters bear the names and ranges of the effect's own controls;
 * the switch "on" is the insert's business, since switching has to fade.
 */
export interface Effect {
  /** Called between blocks. Each effect smooths what would click. An unknown name is no error. */
  setParam(name: string, value: number): void
  /** Works in place on the first `frames` samples (1 to 128) of two channels; allocates nothing. */
  process(left: Float32Array, right: Float32Array, frames: number): void
  /** Frames by which the output comes later than the input; the same for the effect's whole life. */
  readonly latency: number
  /** Only reverbs that may sound in a room that others share have one. */
  readonly outlet?: Outlet | undefined
  /** Of effects that only make the sound louder or softer. */
  readonly level?: GlidingGain | undefined
  /** Forgets all sound: delay lines, envelopes, filters. Comes within the audio callback, so it clears no long memory. */
  reset(): void
  /** Begins anew with these values: whoever hears it next can't tell it from one that has just been made. */
  renew(values: ControlValues): void
}

export type ControlValues = Readonly<Record<string, number>>

export interface EffectType {
  readonly name: string
  /** Controls whose choice decides what the effect is made of: it is made anew for another one. */
  readonly choices: readonly string[]
  /** The same for all values that take the same effect. */
  kindOf(values: ControlValues): string
  /** `values` may leave controls out. */
  create(clock: Clock, stock: Stock, values: ControlValues): Effect
}
