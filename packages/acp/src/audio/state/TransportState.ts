import { valueData } from '@quavella/qutils/data'

interface Defaulted {
  /** In seconds, at the time of `positionTimestamp`. */
  lastKnownPosition: number
  playing: boolean
  /** Set by a start until the sound really runs. */
  buffering: boolean
  /** Milliseconds since the epoch. */
  positionTimestamp: number
}

/** The transport as it was last reported. */
export class TransportState extends valueData<Defaulted>() {
  constructor(fields: Partial<Defaulted> = {}) {
    super({
      lastKnownPosition: 0,
      playing: false,
      buffering: false,
      positionTimestamp: Date.now(),
      ...fields,
    })
  }

  /** At this position now. */
  setPosition(lastKnownPosition: number): TransportState {
    return this.copy({ lastKnownPosition, positionTimestamp: Date.now() })
  }
}
