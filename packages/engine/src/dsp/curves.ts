/** How a distortion bends each sample. All stay between about -1 and 1, however loud the sound. */
export type Curve = (sample: number) => number

/** Rounds peaks off, as tape and valves do. */
export const softClip: Curve = (x) => {
  if (x > 3) return 1
  if (x < -3) return -1
  return (x * (27 + x * x)) / (27 + 9 * x * x)
}

/** Bends only what comes near the limit. */
export const firmClip: Curve = (x) => {
  if (x > 1.5) return 1
  if (x < -1.5) return -1
  return x - (x * x * x * 4) / 27
}

export const hardClip: Curve = (x) => Math.max(-1, Math.min(1, x))

/** Rounds the upper half sooner than the lower one, which adds even harmonics. */
export const valve =
  (bias: number): Curve =>
  (x) =>
    softClip(x + bias) - softClip(bias)
