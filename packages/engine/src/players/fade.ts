/**
 * Multiplies samples `from` up to `to` by a line that begins at `gain`, held between 0 and 1. It is straight unless it
 * gets another shape.
 */
export function fade(
  left: Float32Array,
  right: Float32Array,
  from: number,
  to: number,
  gain: number,
  slope: number,
  shape?: (gain: number) => number,
): void {
  for (let i = from, value = gain; i < to; i++, value += slope) {
    if (slope > 0 && value >= 1) return
    const held = Math.min(Math.max(value, 0), 1)
    const shaped = shape ? shape(held) : held
    left[i] = (left[i] as number) * shaped
    right[i] = (right[i] as number) * shaped
  }
}

/**
 * Rounds both ends of a line: so short a fade would be heard as a tick otherwise. Two that cross add up to 1 as straight
 * ones do.
 */
export const rounded = (gain: number): number => gain * gain * (3 - 2 * gain)
