/** Where a filter's numerator is matched at the highest, in radians a sample. */
const highestMatch = 2.6

/**
 * The coefficients of second-order filters that do as their analog models do, up to the end of hearing: simpler designs
 * become too narrow there. After M. Vicanek, "Matched Second Order Digital Filters", 2016. Gains are decibels, `q` is
 * 0.707 for no resonance.
 */
export abstract class FilterShape {
  private readonly sampleRate: number
  /** Of the latest shape: an object for the two would take memory with each change. */
  private pole1 = 0
  private pole2 = 0

  constructor(sampleRate: number) {
    this.sampleRate = sampleRate
  }

  lowpass(frequency: number, q = Math.SQRT1_2): void {
    this.match(this.angleOf(frequency), 1, 0, 0, 1 / q, 1)
  }

  highpass(frequency: number, q = Math.SQRT1_2): void {
    const angle = this.angleOf(frequency)
    this.placePoles(angle, 1 / q, 1)
    const place = Math.sin(angle / 2) ** 2
    const gain = (q * Math.sqrt(power(place, 1, this.pole1, this.pole2))) / (4 * place)
    this.take(gain, -2 * gain, gain, 1, this.pole1, this.pole2)
  }

  /** 0 dB at its centre. */
  bandpass(frequency: number, q: number): void {
    this.match(this.angleOf(frequency), 0, 1 / q, 0, 1 / q, 1)
  }

  peak(frequency: number, q: number, gain: number): void {
    const a = 10 ** (Math.abs(gain) / 40)
    this.match(this.angleOf(frequency), 1, a / q, 1, 1 / (a * q), 1, gain < 0)
  }

  lowShelf(frequency: number, gain: number, q = Math.SQRT1_2): void {
    const a = 10 ** (Math.abs(gain) / 40)
    this.match(this.angleOf(frequency) * Math.sqrt(a), a * a, (a * a) / q, a * a, a / q, a * a, gain < 0)
  }

  highShelf(frequency: number, gain: number, q = Math.SQRT1_2): void {
    const a = 10 ** (Math.abs(gain) / 40)
    this.match(this.angleOf(frequency) * Math.sqrt(a), 1, 1 / q, 1, a / q, a * a, gain > 0)
  }

  /** Twice in a row, these two parts of a sound add up to all of it, but for its phases. */
  part(which: 'lower' | 'upper', frequency: number): void {
    const g = Math.tan(this.angleOf(frequency) / 2)
    const top = which === 'lower' ? g * g : 1
    const side = which === 'lower' ? 2 : -2
    this.take(top, side * top, top, 1 + Math.SQRT2 * g + g * g, 2 * (g * g - 1), 1 - Math.SQRT2 * g + g * g)
  }

  /** Everything, as it is. */
  pass(): void {
    this.take(1, 0, 0, 1, 0, 0)
  }

  /** All may still be divided by `a0`. */
  protected abstract take(b0: number, b1: number, b2: number, a0: number, a1: number, a2: number): void

  /** By how much the frequency turns in a sample. */
  private angleOf(frequency: number): number {
    return (2 * Math.PI * Math.min(Math.max(frequency, 1), this.sampleRate * 0.49)) / this.sampleRate
  }

  /**
   * Does as (n0 + n1 s + n2 s²) / (1 + d1 s + d2 s²) does, where s is 1i at the angle: its gain is the same at 0 and at
   * the angle, where it also rises as steeply. `inverse` turns all gains round.
   */
  private match(
    angle: number,
    n0: number,
    n1: number,
    n2: number,
    d1: number,
    d2: number,
    inverse = false,
  ): void {
    this.placePoles(angle, d1, d2)
    const { pole1, pole2 } = this
    const at = Math.min(angle, highestMatch)
    const u = (at / angle) ** 2
    const below = (1 - d2 * u) ** 2 + d1 * d1 * u
    const gain = ((n0 - n2 * u) ** 2 + n1 * n1 * u) / below
    const rise = (n1 * n1 - 2 * n2 * (n0 - n2 * u) - gain * (d1 * d1 - 2 * d2 * (1 - d2 * u))) / below
    // From here on, all is the square of a gain over the sine of half the angle, squared.
    const place = Math.sin(at / 2) ** 2
    const poles = power(place, 1, pole1, pole2)
    const polesRise = -4 * (pole1 * (1 + pole2) + 4 * pole2 * (1 - 2 * place))
    const risePerPlace = (rise * 4 * at) / (angle * angle * Math.sin(at))
    const zerosRise = risePerPlace * poles + gain * polesRise
    const bottom = (n0 * (1 + pole1 + pole2)) ** 2
    const bend = (gain * poles - bottom - zerosRise * place) / (place * place)
    this.placeZeros(bottom, zerosRise + bottom - bend * (1 - 2 * place), bend, inverse)
  }

  /** Those whose squared gain is `bottom` at 0 and `top` at half the sample rate, with a bend between the two. */
  private placeZeros(bottom: number, top: number, bend: number, inverse: boolean): void {
    const { pole1, pole2 } = this
    const low = Math.sqrt(bottom)
    // Zeros at the very edge could not be turned into poles.
    const high = Math.sqrt(Math.max(top, bottom * 1e-4))
    const sum = (low + high) / 2
    const difference = Math.sqrt(Math.max(sum * sum + bend / 4, sum * sum * 1e-9))
    const b0 = (sum + difference) / 2
    const b1 = (low - high) / 2
    const b2 = (sum - difference) / 2
    if (inverse) this.take(1, pole1, pole2, b0, b1, b2)
    else this.take(b0, b1, b2, 1, pole1, pole2)
  }

  /** Where those of 1 / (1 + d1 s + d2 s²) belong. */
  private placePoles(angle: number, d1: number, d2: number): void {
    const own = angle / Math.sqrt(d2)
    const damping = d1 / (2 * Math.sqrt(d2))
    const shrink = Math.exp(-damping * own)
    const turn = own * Math.sqrt(Math.abs(1 - damping * damping))
    this.pole1 = -2 * shrink * (damping < 1 ? Math.cos(turn) : Math.cosh(turn))
    this.pole2 = shrink * shrink
  }
}

/** The squared gain of c0 + c1 z⁻¹ + c2 z⁻² where half the angle's sine, squared, is `place`. */
const power = (place: number, c0: number, c1: number, c2: number): number =>
  (c0 + c1 + c2) ** 2 - 4 * place * (c1 * (c0 + c2) + 4 * c0 * c2 * (1 - place))
