import { curve } from './curves.ts'

/** Of a usual triode, after N. Koren, "Improved Vacuum Tube Models for SPICE Simulations", 1996. */
const amplification = 100
const exponent = 1.4
const [kg, kp, kvb] = [1060, 600, 300]
/** Volts and ohms of its circuit. */
const supply = 300
const load = 100_000
const bias = -1.3
/** Volts of a sample of 1. */
const volts = 1.3

const softPlus = (x: number): number => (x > 40 ? x : Math.log1p(Math.exp(x)))

const current = (grid: number, plate: number): number => {
  const force = (plate / kp) * softPlus(kp * (1 / amplification + grid / Math.sqrt(kvb + plate * plate)))
  return (2 * force ** exponent) / kg
}

/** As soon as it is positive, the grid takes current, and what drives it gives way. */
const gridAt = (input: number): number => input - 0.93 * 0.12 * softPlus(input / 0.12)

/** The voltage behind the load: the higher, the less current there is. */
function plateAt(input: number): number {
  const grid = gridAt(input)
  let low = 0
  let high = supply
  for (let i = 0; i < 24; i++) {
    const middle = (low + high) / 2
    if (middle + load * current(grid, middle) < supply) low = middle
    else high = middle
  }
  return low
}

const rest = plateAt(bias)
const gain = (plateAt(bias + 0.01) - plateAt(bias - 0.01)) / 0.02

/** One stage of a valve amplifier: it rounds one half of a wave off and cuts the other. Soft sound keeps its level. */
export const triode = curve('triode', (x) => (plateAt(bias + x * volts) - rest) / (gain * volts))
