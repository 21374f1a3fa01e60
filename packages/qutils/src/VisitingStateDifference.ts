/** What maps and sorted maps have in common. */
interface Keyed<Key, Value> extends Iterable<readonly [Key, Value]> {
  has(key: Key): boolean
  get(key: Key): Value | undefined
}

interface Visits<State, Key, Value> {
  select(state: State): Keyed<Key, Value>
  added(after: State, key: Key, value: Value): unknown
  removed?(before: State, key: Key, value: Value): unknown
  /** Called for every key in both states, changed or not. */
  kept(key: Key, before: Value, after: Value): unknown
}

/**
 * Visits what differs between two states: first all added keys, then the removed ones, then those in both.
 * @public For slices that follow a collection of another slice.
 */
export class VisitingStateDifference<State, Key, Value> {
  private readonly visits: Visits<State, Key, Value>

  constructor(visits: Visits<State, Key, Value>) {
    this.visits = visits
  }

  /** Each visit ends before the next starts; the first failure ends them all. */
  async process(before: State, after: State): Promise<void> {
    const [old, current] = [this.visits.select(before), this.visits.select(after)]
    for (const [key, value] of current) if (!old.has(key)) await this.visits.added(after, key, value)
    if (this.visits.removed) {
      for (const [key, value] of old) if (!current.has(key)) await this.visits.removed(before, key, value)
    }
    for (const [key, value] of current) {
      if (old.has(key)) await this.visits.kept(key, old.get(key) as Value, value)
    }
  }
}
