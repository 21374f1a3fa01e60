/** Multiplies samples `from` up to `to` by a straight line that begins at `gain`, held between 0 and 1. */
export function fade(
  left: Float32Array,
  right: Float32Array,
  from: number,
  to: number,
  gain: number,
  slope: number,
): void {
  for (let i = from, value = gain; i < to; i++, value += slope) {
    if (slope > 0 && value >= 1) return
    const held = Math.min(Math.max(value, 0), 1)
    left[i] = (left[i] as number) * held
    right[i] = (right[i] as number) * held
  }
}

/**
 * The same with a line that is rounded at both ends: so short a fade would be heard as a tick otherwise. Two that cross
 * add up to 1 as straight ones do.
 */
export function fadeSmoothly(
  left: Float32Array,
  right: Float32Array,
  from: number,
  to: number,
  gain: number,
  slope: number,
): void {
  for (let i = from, value = gain; i < to; i++, value += slope) {
    if (slope > 0 && value >= 1) return
    const held = Math.min(Math.max(value, 0), 1)
    const rounded = held * held * (3 - 2 * held)
    left[i] = (left[i] as number) * rounded
    right[i] = (right[i] as number) * rounded
  }
}
