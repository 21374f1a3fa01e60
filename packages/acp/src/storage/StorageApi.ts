/** What is kept under texts of its own choosing: in the device's preferences, or in files below one folder. */
export interface StorageApi<Value> {
  /** None when nothing was ever written under the key. */
  read(key: StorageKey): Promise<Value | undefined>
  /** Completes when the value will outlive the app. */
  write(key: StorageKey, value: Value): Promise<void>
  /** A key under which there is nothing is no error. */
  delete(key: StorageKey): Promise<void>
  listKeys(): Promise<readonly StorageKey[]>
}

/** Whether a value was refused because the device has no room for it. */
export const isDeviceFull = (error: unknown): boolean =>
  error instanceof Error && error.name === 'QuotaExceededError'

const isSegment = (text: string): boolean => !/^\.{0,2}$|[/\\]/.test(text)

/** A path below the root of a storage. Its segments may come from the service, so none can lead out of there. */
export class StorageKey {
  readonly segments: readonly string[]

  constructor(...segments: readonly string[]) {
    if (segments.length === 0 || !segments.every(isSegment)) {
      throw new RangeError(`Not a storage key: ${JSON.stringify(segments)}`)
    }
    this.segments = segments
  }

  /** None for a text that no key has. */
  static parse(text: string): StorageKey | undefined {
    const segments = text.split('/')
    return segments.every(isSegment) ? new StorageKey(...segments) : undefined
  }

  /** "take1" and "ogg" make "take1.ogg". */
  addFileExtension(extension: string): StorageKey {
    return new StorageKey(...this.segments.with(-1, `${this.segments.at(-1)}.${extension}`))
  }

  /** @public For whoever compares keys that were read. */
  equals(other: unknown): boolean {
    return other instanceof StorageKey && this.toString() === other.toString()
  }

  /** By segments: what lies in a folder stands together. */
  compareTo(other: StorageKey): number {
    const place = this.segments.findIndex((segment, index) => segment !== other.segments[index])
    if (place < 0) return this.segments.length - other.segments.length
    return (this.segments[place] as string) < (other.segments[place] ?? '') ? -1 : 1
  }

  toString(): string {
    return this.segments.join('/')
  }
}
