/** Movements older than this say nothing about how a finger leaves the screen, in milliseconds. */
const horizon = 100
/** A finger that rested this long before it left does not fling. */
const pause = 40

/** Measures how fast a finger moves along one axis when it leaves. */
export class VelocityTracker {
  private samples: { time: number; place: number }[] = []

  add(time: number, place: number): void {
    this.samples.push({ time, place })
    this.samples = this.samples.filter((sample) => time - sample.time <= horizon)
  }

  /** Pixels per second. */
  velocityAt(time: number): number {
    const [first, last] = [this.samples[0], this.samples.at(-1)]
    if (!first || !last || last.time === first.time || time - last.time > pause) return 0
    return ((last.place - first.place) / (last.time - first.time)) * 1000
  }
}
