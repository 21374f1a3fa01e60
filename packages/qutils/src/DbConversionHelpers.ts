const silence = 1e-50
export const silentDb = -1000

/** Decibels from −1000, which stands for silence, to 1000. */
export function linearToDb(gain: number): number {
  if (!(gain >= silence)) return silentDb
  return gain === Number.POSITIVE_INFINITY ? 1000 : (Math.log(gain) / Math.LN10) * 20
}

export const dbToLinear = (db: number): number => 10 ** (db / 20)
