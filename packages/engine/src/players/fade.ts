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
