interface Comparable {
  equals(other: unknown): boolean
}

const isComparable = (value: unknown): value is Comparable =>
  typeof value === 'object' && value !== null && 'equals' in value && typeof value.equals === 'function'

/**
 * Value equality where a class asks for it with a method `equals`, element by element in arrays,
 * and identity for everything else: buffers and whole documents are never walked.
 */
export function equals(a: unknown, b: unknown): boolean {
  // 0 equals −0, and a broken number itself.
  if (a === b || Object.is(a, b)) return true
  if (isComparable(a)) return a.equals(b)
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((element, index) => equals(element, b[index]))
  }
  return false
}

/** The `equals` of a class whose values are equal when all their fields are. */
export function sameFields(a: object, b: unknown): boolean {
  if (a === b) return true
  if (typeof b !== 'object' || b === null || a.constructor !== b.constructor) return false
  const [ours, theirs] = [a as Record<string, unknown>, b as Record<string, unknown>]
  return Object.keys({ ...a, ...b }).every((name) => equals(ours[name], theirs[name]))
}
