/** The address of one parameter of a track's sound. Paths with the same key are equal, whatever their kind. */
export class ParamPath {
  readonly key: string
  readonly parts: readonly string[]
  /** The first part: it names the kind. */
  readonly top: string

  constructor(parts: readonly string[]) {
    this.parts = parts
    this.key = parts.join('.')
    this.top = this.getPartOrEmpty(0)
  }

  /** Refuses a known kind that lacks a part; parts beyond those of the kind are dropped. */
  static parse(key: string): ParamPath {
    const parts = key.split('.')
    const part = (index: number) => {
      const found = parts[index]
      if (found === undefined) throw new RangeError(`Parameter path lacks part ${index}: ${key}`)
      return found
    }
    switch (parts[0]) {
      case 'channelparam':
        return new ChannelParamPath(part(1))
      case 'softinstparam':
        return new SoftwareInstrumentParamPath(part(1))
      case 'fxid':
        return new FxParamPath(part(1), part(2))
      default:
        return new ParamPath(parts)
    }
  }

  getPartOrEmpty(index: number): string {
    return this.parts[index] ?? ''
  }

  get paramName(): string {
    return this.getPartOrEmpty(this.parts.length - 1)
  }

  equals(other: unknown): boolean {
    return other instanceof ParamPath && this.key === other.key
  }

  /** @public For lists of parameters. */
  compareTo(other: ParamPath): number {
    if (this.key === other.key) return 0
    return this.key < other.key ? -1 : 1
  }

  toString(): string {
    return this.key
  }
}

export class ChannelParamPath extends ParamPath {
  declare readonly top: 'channelparam'

  constructor(name: string) {
    super(['channelparam', name])
  }
}

/** A parameter of one effect in the insert chain; `fxId` is the id of that effect, not of its kind. */
export class FxParamPath extends ParamPath {
  declare readonly top: 'fxid'
  readonly fxId: string

  constructor(fxId: string, paramName: string) {
    super(['fxid', fxId, paramName])
    this.fxId = fxId
  }
}

export class SoftwareInstrumentParamPath extends ParamPath {
  declare readonly top: 'softinstparam'

  constructor(name: string) {
    super(['softinstparam', name])
  }
}
