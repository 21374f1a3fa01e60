/** Note values in falling order, each with its share of a whole note. */
export const NoteFraction = {
  Whole: { fraction: 1, label: '1/1' },
  HalfDotted: { fraction: 3 / 4, label: '1/2 dot' },
  WholeTriplet: { fraction: 2 / 3, label: '1/1 trip' },
  Half: { fraction: 1 / 2, label: '1/2' },
  QuarterDotted: { fraction: 3 / 8, label: '1/4 dot' },
  HalfTriplet: { fraction: 1 / 3, label: '1/2 trip' },
  Quarter: { fraction: 1 / 4, label: '1/4' },
  EighthDotted: { fraction: 3 / 16, label: '1/8 dot' },
  QuarterTriplet: { fraction: 1 / 6, label: '1/4 trip' },
  Eighth: { fraction: 1 / 8, label: '1/8' },
  SixteenthDotted: { fraction: 3 / 32, label: '1/16 dot' },
  EighthTriplet: { fraction: 1 / 12, label: '1/8 trip' },
  Sixteenth: { fraction: 1 / 16, label: '1/16' },
  ThirtySecondDotted: { fraction: 3 / 64, label: '1/32 dot' },
  SixteenthTriplet: { fraction: 1 / 24, label: '1/16 trip' },
  ThirtySecond: { fraction: 1 / 32, label: '1/32' },
  SixtyFourthDotted: { fraction: 3 / 128, label: '1/64 dot' },
  ThirtySecondTriplet: { fraction: 1 / 48, label: '1/32 trip' },
  Zero: { fraction: 0, label: '0' },
} as const

/**
 * Any one entry of the table above. CompositeDuration.ofBeats takes the first entry that fits, so
 * the falling order must hold: a rest of 0.3 passes by 1/3 and gets 1/4. Zero comes last and
 * catches what is shorter than the rest. Use the entries themselves, not look-alikes, since
 * toString compares with Zero by identity.
 */
export type NoteFraction = (typeof NoteFraction)[keyof typeof NoteFraction]
