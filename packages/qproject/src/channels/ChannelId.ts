/** Names a mixer channel. Ids are equal, and ordered, by their text. */
export abstract class ChannelId {
  abstract toString(): string

  equals(other: unknown): boolean {
    return other instanceof ChannelId && other.toString() === this.toString()
  }
}

export class TrackChannelId extends ChannelId {
  readonly trackId: string

  constructor(trackId: string) {
    super()
    this.trackId = trackId
  }

  toString(): string {
    return `track-${this.trackId}`
  }
}

export class BusChannelId extends ChannelId {
  /** The bus's place among the project's buses. */
  readonly busIndex: number

  constructor(busIndex: number) {
    super()
    this.busIndex = busIndex
  }

  toString(): string {
    return `bus-${this.busIndex}`
  }
}

export class MasterChannelId extends ChannelId {
  toString(): string {
    return 'master'
  }
}

/** What comes in for a track, before its own channel. */
export class InputChannelId extends ChannelId {
  readonly trackChannelId: TrackChannelId

  constructor(trackChannelId: TrackChannelId) {
    super()
    this.trackChannelId = trackChannelId
  }

  toString(): string {
    return `input-${this.trackChannelId}`
  }
}
