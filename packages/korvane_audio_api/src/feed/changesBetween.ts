/*
 * Compares two sorted maps by walking their key lists side by side, as a merge does. Both must be
 * sorted in the order that `<` gives, with `keys` and `values` matching by index. The changes come
 * out in key order.
 */
import type { SortedMap } from '@quavella/qutils/SortedMap'

export interface Change<Value> {
  readonly key: string
  readonly before: Value | undefined
  readonly after: Value | undefined
}

/** What was added, removed or replaced, in one pass that only compares identities. */
export function changesBetween<Value>(before: SortedMap<Value>, after: SortedMap<Value>): Change<Value>[] {
  const changes: Change<Value>[] = []
  if (before === after) return changes
  for (let i = 0, j = 0; i < before.size || j < after.size; ) {
    const [old, key] = [before.keys[i], after.keys[j]]
    // A smaller key on one side can't come later on the other. With a, c before and b, c after, a
    // is removed, b is added, and c counts only if its value is another object.
    if (old !== undefined && (key === undefined || old < key)) {
      changes.push({ key: old, before: before.values[i++], after: undefined })
    } else if (key !== undefined && (old === undefined || key < old)) {
      changes.push({ key, before: undefined, after: after.values[j++] })
    } else {
      const change = { key: key as string, before: before.values[i++], after: after.values[j++] }
      if (change.before !== change.after) changes.push(change)
    }
  }
  return changes
}
