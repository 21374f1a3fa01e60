import { equals } from './equals.ts'

interface Entries<Value> {
  readonly keys: readonly string[]
  readonly values: readonly Value[]
}

/** From this size on an edit copies a piece of the map in place of the whole. */
const pieceSize = 512

/**
 * An immutable map from text to values, ordered by code units of the keys.
 * Edits that change nothing return the very same map, so that readers can compare maps by identity.
 */
export class SortedMap<Value> implements Iterable<[string, Value]> {
  static readonly empty: SortedMap<never> = new SortedMap<never>({ keys: [], values: [] })

  readonly size: number
  /** At least one of both is there. The other is made when it is needed: to read in order, or to edit. */
  #whole: Entries<Value> | undefined
  #pieces: readonly Entries<Value>[] | undefined

  private constructor(whole: Entries<Value> | undefined, pieces?: readonly Entries<Value>[]) {
    this.#whole = whole
    this.#pieces = pieces
    this.size = whole ? whole.keys.length : (pieces ?? []).reduce((size, { keys }) => size + keys.length, 0)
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

  get keys(): readonly string[] {
    return this.whole.keys
  }

  get values(): readonly Value[] {
    return this.whole.values
  }

  has(key: string): boolean {
    const { keys } = this.entriesAround(key)
    return keys[findPlace(keys, key)] === key
  }

  get(key: string): Value | undefined {
    const { keys, values } = this.entriesAround(key)
    const place = findPlace(keys, key)
    return keys[place] === key ? values[place] : undefined
  }

  set(key: string, value: Value): SortedMap<Value> {
    return this.edit(key, ({ keys, values }, place) => {
      if (keys[place] !== key)
        return { keys: keys.toSpliced(place, 0, key), values: values.toSpliced(place, 0, value) }
      return Object.is(values[place], value) ? undefined : { keys, values: values.with(place, value) }
    })
  }

  /** As `set` for each entry, but with one copy of the map. */
  setAll(entries: Iterable<readonly [string, Value]>): SortedMap<Value> {
    const values = [...this.values]
    const added: (readonly [string, Value])[] = []
    for (const entry of entries) {
      const place = findPlace(this.keys, entry[0])
      if (this.keys[place] === entry[0]) values[place] = entry[1]
      else added.push(entry)
    }
    if (added.length > 0) return SortedMap.of([...new SortedMap({ keys: this.keys, values }), ...added])
    return this.withValues(values)
  }

  delete(key: string): SortedMap<Value> {
    return this.edit(key, ({ keys, values }, place) =>
      keys[place] === key
        ? { keys: keys.toSpliced(place, 1), values: values.toSpliced(place, 1) }
        : undefined,
    )
  }

  /** One pass over all values; the very same map when `change` returned each value as it was. */
  mapValues(change: (value: Value, key: string) => Value): SortedMap<Value> {
    return this.withValues(this.values.map((value, place) => change(value, this.keys[place] as string)))
  }

  private withValues(values: readonly Value[]): SortedMap<Value> {
    return values.every((value, place) => Object.is(value, this.values[place]))
      ? this
      : new SortedMap({ keys: this.keys, values })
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
    for (const [place, key] of this.keys.entries()) yield [key, this.values[place] as Value]
  }

  private static ordered<Value>(entries: readonly (readonly [string, Value])[]): SortedMap<Value> {
    if (entries.length === 0) return SortedMap.empty
    return new SortedMap({ keys: entries.map(([key]) => key), values: entries.map(([, value]) => value) })
  }

  private get whole(): Entries<Value> {
    this.#whole ??= {
      keys: (this.#pieces ?? []).flatMap(({ keys }) => keys),
      values: (this.#pieces ?? []).flatMap(({ values }) => values as Value[]),
    }
    return this.#whole
  }

  /** In order, none of them empty. */
  private get pieces(): readonly Entries<Value>[] {
    this.#pieces ??= cut(this.whole)
    return this.#pieces
  }

  /** Those among which the key is, or would be. */
  private entriesAround(key: string): Entries<Value> {
    return this.#whole ?? (this.pieces[findPiece(this.pieces, key)] as Entries<Value>)
  }

  /** `change` takes the place of the key, or where it would be, and gives nothing when all stays as it is. */
  private edit(
    key: string,
    change: (entries: Entries<Value>, place: number) => Entries<Value> | undefined,
  ): SortedMap<Value> {
    if (this.size <= pieceSize) {
      const changed = change(this.whole, findPlace(this.keys, key))
      return changed ? new SortedMap(changed) : this
    }
    const index = findPiece(this.pieces, key)
    const piece = this.pieces[index] as Entries<Value>
    const changed = change(piece, findPlace(piece.keys, key))
    if (!changed) return this
    const parts =
      changed.keys.length > 2 * pieceSize ? cut(changed) : changed.keys.length > 0 ? [changed] : []
    return new SortedMap(undefined, this.pieces.toSpliced(index, 1, ...parts))
  }
}

const cut = <Value>({ keys, values }: Entries<Value>): Entries<Value>[] =>
  Array.from({ length: Math.ceil(keys.length / pieceSize) }, (_, index) => {
    const [start, end] = [index * pieceSize, (index + 1) * pieceSize]
    return { keys: keys.slice(start, end), values: values.slice(start, end) }
  })

/** Where the key stands, or would stand. */
const findPlace = (keys: readonly string[], key: string): number =>
  findFirst(keys.length, (place) => (keys[place] as string) >= key)

/** The last piece that begins no later than with the key, else the first. */
const findPiece = (pieces: readonly Entries<unknown>[], key: string): number =>
  Math.max(0, findFirst(pieces.length, (place) => (pieces[place]?.keys[0] as string) > key) - 1)

/** The first of so many places from which on the test holds; their number when it holds for none. */
function findFirst(length: number, holds: (place: number) => boolean): number {
  let [low, high] = [0, length]
  while (low < high) {
    const middle = (low + high) >>> 1
    if (holds(middle)) high = middle
    else low = middle + 1
  }
  return low
}
