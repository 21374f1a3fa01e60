/** In hertz, from a real MIDI number. */
export const pitchToFrequency = (pitch: number): number => 440 * Math.exp((pitch - 69) * (Math.LN2 / 12))
