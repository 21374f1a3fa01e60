/**
 * Coefficients of a half-band filter made of two paths of allpasses, which take them in turn. Its band edge is as sharp
 * as `transition`, a share of the higher sample rate, allows. An elliptic design in closed form.
 */
export function halfBand(transition: number, count: number): readonly number[] {
  const edge = Math.tan(((1 - 2 * transition) * Math.PI) / 4) ** 2
  const root = (1 - edge * edge) ** 0.25
  const e = (0.5 * (1 - root)) / (1 + root)
  const q = e * (1 + e ** 4 * (2 + e ** 4 * (15 + 150 * e ** 4)))
  return Array.from({ length: count }, (_, section) => {
    const angle = ((section + 1) * Math.PI) / (2 * count + 1)
    let above = 0
    let below = 0.5
    for (let i = 0, sign = 1; i < 8; i++, sign = -sign) {
      above += sign * q ** (i * (i + 1)) * Math.sin((2 * i + 1) * angle)
      if (i > 0) below += sign * q ** (i * i) * Math.cos(2 * i * angle)
    }
    const w = ((above * q ** 0.25) / below) ** 2
    const x = Math.sqrt((1 - w * edge) * (1 - w / edge)) / (1 + w)
    return (1 - x) / (1 + x)
  })
}
