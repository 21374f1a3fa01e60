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
  private delay: number
  private formerDelay = 0
  private fade = 0
  private fadeStep = 0
  private period: number

  constructor(sampleRate: number, latencySeconds: number) {
    this.latency = Math.round(latencySeconds * sampleRate)
    const size = 2 ** Math.ceil(Math.log2(this.latency * 4))
    this.left = new Float32Array(size)
    this.right = new Float32Array(size)
    this.mask = size - 1
    this.delay = this.latency
    this.period = sampleRate / 200
  }

  /** Frames of one period of the voice, when they are known. */
  follow(period: number): void {
    if (period > 0) this.period = period
  }

  /** `ratio` is how much higher the sound becomes. */
  process(left: Float32Array, right: Float32Array, at: number, ratio: number): void {
    const { mask } = this
    this.position = (this.position + 1) & mask
    this.left[this.position] = left[at] as number
    this.right[this.position] = right[at] as number
    this.delay += 1 - ratio
    if (this.fade > 0) {
      this.formerDelay += 1 - ratio
      this.fade = Math.max(0, this.fade - this.fadeStep)
    } else if (Math.abs(this.delay - this.latency) > this.period / 2) this.slip()
    let l = this.read(this.left, this.delay)
    let r = this.read(this.right, this.delay)
    if (this.fade > 0) {
      const share = this.fade * this.fade * (3 - 2 * this.fade)
      l += (this.read(this.left, this.formerDelay) - l) * share
      r += (this.read(this.right, this.formerDelay) - r) * share
    }
    left[at] = l
    right[at] = r
  }

  reset(): void {
    this.left.fill(0)
    this.right.fill(0)
    this.delay = this.latency
    this.fade = 0
  }

  private slip(): void {
    this.formerDelay = this.delay
    this.delay += this.delay < this.latency ? this.period : -this.period
    this.fade = 1
    this.fadeStep = 1.25 / this.period
  }

  private read(samples: Float32Array, delay: number): number {
    const { mask } = this
    const place = this.position - Math.max(taps / 2, delay)
    const whole = Math.floor(place)
    const phase = (place - whole) * phases
    const kernel = Math.floor(phase)
    const between = phase - kernel
    let sum = 0
    for (let tap = 0; tap < taps; tap++) {
      const a = kernels[kernel * taps + tap] as number
      const b = kernels[(kernel + 1) * taps + tap] as number
      sum += (samples[(whole + tap - taps / 2 + 1) & mask] as number) * (a + (b - a) * between)
    }
    return sum
  }
}
