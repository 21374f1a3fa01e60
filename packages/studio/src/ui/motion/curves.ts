/** The share of the way done at a share of the time, both from 0 to 1. */
export type Curve = (time: number) => number

const bezier = (a: number, b: number, time: number) =>
  3 * a * (1 - time) ** 2 * time + 3 * b * (1 - time) * time ** 2 + time ** 3

/** The curve that CSS draws for the same four numbers. */
function cubicBezier(x1: number, y1: number, x2: number, y2: number): Curve {
  return (time) => {
    if (time <= 0) return 0
    if (time >= 1) return 1
    let [low, high] = [0, 1]
    // 20 halvings put the error below a millionth.
    for (let halving = 0; halving < 20; halving++) {
      const middle = (low + high) / 2
      if (bezier(x1, x2, middle) < time) low = middle
      else high = middle
    }
    return bezier(y1, y2, (low + high) / 2)
  }
}

export const linear: Curve = (time) => time
export const easeInQuad = cubicBezier(0.55, 0.085, 0.68, 0.53)
export const easeInExpo = cubicBezier(0.95, 0.05, 0.795, 0.035)
export const easeOutQuad = cubicBezier(0.25, 0.46, 0.45, 0.94)
export const easeInOutQuad = cubicBezier(0.455, 0.03, 0.515, 0.955)
export const easeOut = cubicBezier(0, 0, 0.58, 1)
