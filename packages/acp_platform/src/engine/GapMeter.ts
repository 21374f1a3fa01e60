/** So many of the latest looks count. */
const looks = 10
/** Now and then every device is held up for a moment. */
const most = 2

/** Finds out whether a device runs out of sound again and again. */
export class GapMeter {
  private before: number | undefined
  private latest: readonly boolean[] = []

  /** `count` is how many gaps there have been so far. While nothing sounds they don't matter. */
  add(count: number, sounding: boolean): boolean {
    const { before = count } = this
    this.before = count
    if (sounding) this.latest = [...this.latest.slice(1 - looks), count > before]
    return this.latest.filter(Boolean).length > most
  }
}
