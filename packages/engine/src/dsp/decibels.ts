/**
 * Converts between decibels and amplitude: 20 dB is tenfold, gain 0 gives -Infinity.
 */
export const decibelsToGain = (decibels: number): number => 10 ** (decibels / 20)
export const gainToDecibels = (gain: number): number => (20 / Math.LN10) * Math.log(gain)
