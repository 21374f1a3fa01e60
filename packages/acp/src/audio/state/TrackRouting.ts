import { valueData } from '@quavella/qutils/data'
import type { DeviceUid } from './DeviceDescription.ts'

/** Leads a channel of the input device to a channel of the track. */
export class Wire extends valueData<{ source: number; destination: number }>() {
  static readonly mono: readonly Wire[] = [new Wire({ source: 0, destination: 0 })]
}

interface Defaulted {
  /** The track records its input. */
  record: boolean
  /** The input is played through. */
  monitored: boolean
  /** The routing is in force: without it the engine gets no wires, and a note track no notes. */
  armed: boolean
  wires: readonly Wire[]
  inputDeviceUid?: DeviceUid | undefined
}

/** How live input reaches a track. */
export class TrackRouting extends valueData<Defaulted>() {
  /** @public For whoever begins with a track that hears nothing. */
  static readonly empty = new TrackRouting()

  constructor(fields: Partial<Defaulted> = {}) {
    super({ record: false, monitored: false, armed: false, wires: [], ...fields })
  }

  /** How many channels the input device must have for the wires. */
  get neededInputChannels(): number {
    return Math.max(0, ...this.wires.map(({ source }) => source + 1))
  }
}
