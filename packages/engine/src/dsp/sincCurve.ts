/**
 * The curve through evenly spaced samples, `x` samples from its middle: a sinc under a Kaiser window that ends `reach`
 * samples away. It passes the share `cutoff` of all frequencies; a steeper window lets less of the others through.
 */
export const sincCurve = (reach: number, cutoff: number, steepness: number) => (x: number) => {
  if (Math.abs(x) >= reach) return 0
  const sinc = x === 0 ? 1 : Math.sin(Math.PI * cutoff * x) / (Math.PI * cutoff * x)
  return sinc * bessel(steepness * Math.sqrt(1 - (x / reach) ** 2))
}

const bessel = (x: number): number => {
  let term = 1
  let sum = 1
  for (let n = 1; term > sum * 1e-12; n++) {
    term *= (x / (2 * n)) ** 2
    sum += term
  }
  return sum
}
