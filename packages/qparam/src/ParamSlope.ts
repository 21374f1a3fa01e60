/** The curve between the travel of a control and the range of its parameter, both as 0 to 1. */
export interface ParamSlope {
  readonly name: string
  /** From the travel to the share of the range. */
  readonly scale: (position: number) => number
  readonly descale: (share: number) => number
}

/** Controls tell a linear parameter by this very value. */
export const paramSlopeLinear: ParamSlope = {
  name: 'linear',
  scale: (position) => position,
  descale: (share) => share,
}

/** Positions below 0, which dragging can give, stay at the lower end. */
const safePow = (value: number, exponent: number) => (value <= 0 ? 0 : value ** exponent)

const power = (exponent: number): ParamSlope => ({
  name: `pow${exponent}`,
  scale: (position) => safePow(position, exponent),
  descale: (share) => safePow(share, 1 / exponent),
})

export const paramSlopePow2 = power(2)
export const paramSlopePow3 = power(3)
export const paramSlopePow4 = power(4)

/** Equal ratios for equal travel, from `min` to `max`; needs 0 < min < max. */
function exponential(name: string, min: number, max: number): ParamSlope {
  const [ratio, length] = [max / min, max - min]
  const logRatio = Math.log(ratio)
  return {
    name,
    scale: (position) => (min * ratio ** position - min) / length,
    descale: (share) => Math.log((min + length * share) / min) / logRatio,
  }
}

const named = (kind: string, ...values: number[]) =>
  `${kind}(${values.map((value) => value.toFixed(4)).join(', ')})`

/** The base only shows in the name: every base gives the same curve. */
export const paramSlopeExpFromBase = (min: number, max: number, base: number): ParamSlope =>
  exponential(named('expStudio', min, max, base), min, max)

export const paramSlopeExpFrom = (min: number, max: number): ParamSlope =>
  paramSlopeExpFromBase(min, max, Math.E)

/** Times up to 40 seconds. */
export const paramSlope40s = paramSlopeExpFrom(0.01, 40)

export const paramSlopeWebAudioExp = exponential(named('expWebAudio', 10, 22050), 10, 22050)
