/** In milliseconds: whoever pauses for longer begins anew. */
const memory = 2000

/** The times of the taps that count, the newest last. */
export const recentTaps = (taps: readonly number[], now: number): readonly number[] => [
  ...taps.filter((time) => time >= now - memory),
  now,
]

/** None before the third tap. */
export function bpmOfTaps(taps: readonly number[]): number | undefined {
  const [first = 0] = taps
  if (taps.length < 3) return undefined
  return Math.round((60_000 * (taps.length - 1)) / ((taps.at(-1) as number) - first))
}
