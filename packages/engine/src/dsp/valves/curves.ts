/** How a distortion bends each sample. All stay between about -1 and 1, however loud the sound. */
export interface Curve {
  (sample: number): number
  /** No two curves bear the same. */
  readonly id: string
}

export const curve = (id: string, bend: (sample: number) => number): Curve => Object.assign(bend, { id })

/** Rounds peaks off, as tape and valves do. */
export const softClip = curve('soft', (x) => {
  if (x > 3) return 1
  if (x < -3) return -1
  return (x * (27 + x * x)) / (27 + 9 * x * x)
})

/** Bends only what comes near the limit. */
export const firmClip = curve('firm', (x) => {
  if (x > 1.5) return 1
  if (x < -1.5) return -1
  return x - (x * x * x * 4) / 27
})

export const hardClip = curve('hard', (x) => Math.max(-1, Math.min(1, x)))

/** Rounds the upper half sooner than the lower one, which adds even harmonics. */
export const valve = (bias: number): Curve =>
  curve(`valve ${bias}`, (x) => softClip(x + bias) - softClip(bias))

/** One curve behind the other, with a gain between them. Below 0 it turns the wave round there, as valves do. */
export const inTurn = (first: Curve, gain: number, second: Curve): Curve =>
  curve(`${first.id} x ${gain} ${second.id}`, (x) => Math.sign(gain) * second(first(x) * gain))
