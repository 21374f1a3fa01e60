import { equals } from './equals.ts'

/**
 * An immutable map from text to values, ordered by code units of the keys.
 * Edits that change nothing return the very same map, so that readers can compare maps by identity.
 */
export class SortedMap<Value> implements Iterable<[string, Value]> {
  static readonly empty: SortedMap<never> = new SortedMap<never>([], [])

  readonly keys: readonly string[]
  readonly values: readonly Value[]

  private constructor(keys: readonly string[], values: readonly Value[]) {
    this.keys = keys
    this.values = values
  }

  /** Of two entries with one key the later wins. */
  static of<Value>(entries: Iterable<readonly [string, Value]>): SortedMap<Value> {
    const list = [...entries]
    // Long lists mostly come in order, and sorting them takes several times as long.
    const isOrdered = list.every(([key], index) => index === 0 || (list[index - 1]?.[0] as string) < key)
    return SortedMap.ordered(isOrdered ? list : [...new Map(list)].sort(([a], [b]) => (a < b ? -1 : 1)))
  }

  static by<Value>(values: Iterable<Value>, key: (value: Value) => string): SortedMap<Value> {
    return SortedMap.of(Array.from(values, (value) => [key(value), value] as const))
  }

  get size(): number {
    return this.keys.length
  }

  has(key: string): boolean {
    return this.keys[this.position(key)] === key
  }

  get(key: string): Value | undefined {
    const position = this.position(key)
    return this.keys[position] === key ? this.values[position] : undefined
  }

  set(key: string, value: Value): SortedMap<Value> {
    const position = this.position(key)
    if (this.keys[position] !== key) {
      return new SortedMap(this.keys.toSpliced(position, 0, key), this.values.toSpliced(position, 0, value))
    }
    if (Object.is(this.values[position], value)) return this
    return new SortedMap(this.keys, this.values.with(position, value))
  }

  /** As `set` for each entry, but with one copy of the map. */
  setAll(entries: Iterable<readonly [string, Value]>): SortedMap<Value> {
    const values = [...this.values]
    const added: (readonly [string, Value])[] = []
    for (const entry of entries) {
      const position = this.position(entry[0])
      if (this.keys[position] === entry[0]) values[position] = entry[1]
      else added.push(entry)
    }
    if (added.length > 0) return SortedMap.of([...new SortedMap(this.keys, values), ...added])
    return this.withValues(values)
  }

  delete(key: string): SortedMap<Value> {
    const position = this.position(key)
    if (this.keys[position] !== key) return this
    return new SortedMap(this.keys.toSpliced(position, 1), this.values.toSpliced(position, 1))
  }

  /** One pass over all values; the very same map when `change` returned each value as it was. */
  mapValues(change: (value: Value, key: string) => Value): SortedMap<Value> {
    return this.withValues(this.values.map((value, position) => change(value, this.keys[position] as string)))
  }

  private withValues(values: readonly Value[]): SortedMap<Value> {
    return values.every((value, position) => Object.is(value, this.values[position]))
      ? this
      : new SortedMap(this.keys, values)
  }

  filter(test: (value: Value, key: string) => boolean): SortedMap<Value> {
    const kept = [...this].filter(([key, value]) => test(value, key))
    return kept.length === this.size ? this : SortedMap.ordered(kept)
  }

  equals(other: unknown): boolean {
    return (
      this === other ||
      (other instanceof SortedMap && equals(this.keys, other.keys) && equals(this.values, other.values))
    )
  }

  *[Symbol.iterator](): Iterator<[string, Value]> {
    for (const [position, key] of this.keys.entries()) yield [key, this.values[position] as Value]
  }

  private static ordered<Value>(entries: readonly (readonly [string, Value])[]): SortedMap<Value> {
    if (entries.length === 0) return SortedMap.empty
    return new SortedMap(
      entries.map(([key]) => key),
      entries.map(([, value]) => value),
    )
  }

  /** Where the key stands, or would stand. */
  private position(key: string): number {
    let [low, high] = [0, this.keys.length]
    while (low < high) {
      const middle = (low + high) >>> 1
      if ((this.keys[middle] as string) < key) low = middle + 1
      else high = middle
    }
    return low
  }
}
