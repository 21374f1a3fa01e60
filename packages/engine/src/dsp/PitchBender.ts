const taps = 8
const phases = 512

/** The curve through neighbouring samples for each place between two of them: a sinc under a cosine window. */
const kernels = (() => {
  const table = new Float32Array((phases + 1) * taps)
  for (let phase = 0; phase <= phases; phase++) {
    let sum = 0
    const at = phase * taps
    for (let tap = 0; tap < taps; tap++) {
      const x = tap - taps / 2 + 1 - phase / phases
      const sinc = x === 0 ? 1 : Math.sin(Math.PI * x) / (Math.PI * x)
      const value = sinc * Math.cos((Math.PI * x) / (taps + 1)) ** 2
      table[at + tap] = value
      sum += value
    }
    for (let tap = 0; tap < taps; tap++) table[at + tap] = (table[at + tap] as number) / sum
  }
  return table
})()

/**
 * Changes the pitch of a voice without delaying it further and further: whenever it has run ahead or fallen behind
 * by half a period, it slips by a whole one, which joins the wave to itself.
 */
export class PitchBender {
  /** The delay around which it works, in frames. */
  readonly latency: number
  private readonly left: Float32Array
  private readonly right: Float32Array
  private readonly mask: number
  private position = 0
  private readonly current: Reader
  private readonly former: Reader = { delay: 0, share: 0 }
  private fade = 0
  private fadeStep = 0
  private period: number

  constructor(sampleRate: number, latencySeconds: number) {
    this.latency = Math.round(latencySeconds * sampleRate)
    const size = 2 ** Math.ceil(Math.log2(this.latency * 4))
    this.left = new Float32Array(size)
    this.right = new Float32Array(size)
    this.mask = size - 1
    this.current = { delay: this.latency, share: 1 }
    this.period = sampleRate / 200
  }

  /** Frames of one period of the voice, when they are known. */
  follow(period: number): void {
    if (period > 0) this.period = period
  }

  /** `ratios` holds for each sample how much higher it becomes. */
  process(left: Float32Array, right: Float32Array, ratios: Float32Array, frames: number): void {
    const { mask, current, former } = this
    for (let i = 0; i < frames; i++) {
      const drift = 1 - (ratios[i] as number)
      this.position = (this.position + 1) & mask
      this.left[this.position] = left[i] as number
      this.right[this.position] = right[i] as number
      current.delay += drift
      if (this.fade > 0) {
        former.delay += drift
        this.fade = Math.max(0, this.fade - this.fadeStep)
      } else if (Math.abs(current.delay - this.latency) > this.period / 2) this.slip()
      former.share = this.fade * this.fade * (3 - 2 * this.fade)
      current.share = 1 - former.share
      left[i] = 0
      right[i] = 0
      this.addTo(left, right, i, current)
      if (former.share > 0) this.addTo(left, right, i, former)
    }
  }

  reset(): void {
    this.left.fill(0)
    this.right.fill(0)
    this.current.delay = this.latency
    this.fade = 0
  }

  private slip(): void {
    const { current, former } = this
    former.delay = current.delay
    current.delay += current.delay < this.latency ? this.period : -this.period
    this.fade = 1
    this.fadeStep = 1.25 / this.period
  }

  private addTo(left: Float32Array, right: Float32Array, at: number, { delay, share }: Reader): void {
    const { mask, left: pastLeft, right: pastRight } = this
    const place = this.position - Math.max(taps / 2, delay)
    const whole = Math.floor(place)
    const phase = (place - whole) * phases
    const kernel = Math.floor(phase)
    const between = phase - kernel
    let l = 0
    let r = 0
    for (let tap = 0; tap < taps; tap++) {
      const a = kernels[kernel * taps + tap] as number
      const b = kernels[(kernel + 1) * taps + tap] as number
      const weight = a + (b - a) * between
      const index = (whole + tap - taps / 2 + 1) & mask
      l += (pastLeft[index] as number) * weight
      r += (pastRight[index] as number) * weight
    }
    left[at] = (left[at] as number) + l * share
    right[at] = (right[at] as number) + r * share
  }
}

/** Where the past is read, and the share of it that is heard. As plain arguments both would take memory. */
interface Reader {
  /** In frames. */
  delay: number
  share: number
}
