import type { AudioSupply, AudioWanted } from '@quavella/korvane_flat/FlatAudio'
import type { EffectParts, Errand } from '../workshop/Supplier.ts'

/** What engines in threads of their own know of message ports. */
export interface Port<In, Out> {
  onmessage: ((message: { readonly data: In }) => void) | null
  postMessage(message: Out, transfer?: readonly ArrayBuffer[]): void
}

/** Tells an engine who keeps its audio. Comes before its first command. */
export interface SoundsAddress {
  readonly type: 'Sounds'
  readonly port: Port<AudioSupply, AudioWanted>
}

/** Tells a live engine who prepares its effects; none when that thread has broken down. */
export interface WorkshopAddress {
  readonly type: 'Workshop'
  readonly port: Port<EffectParts, Errand> | undefined
}

/** Tells a live engine that the device has stopped: no block of sound comes until it goes on. */
export interface DeviceStopped {
  readonly type: 'DeviceStopped'
}
