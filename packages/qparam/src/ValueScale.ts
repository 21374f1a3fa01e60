/** The conversions between the value of a parameter and the position of its control, 0 to 1. */
export interface ValueScale {
  readonly normalize: (value: number) => number
  readonly denormalize: (position: number) => number
}

export const identityScale: ValueScale = {
  normalize: (value) => value,
  denormalize: (position) => position,
}
