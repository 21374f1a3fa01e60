/** How far beyond its end a curve aims, as a share of the whole way: the less, the more it bends. */
const riseBend = 0.3
const fallBend = 0.0001
export const straight = 1000

/**
 * Attack, decay, sustain, release. Times are the seconds of the whole way between 0 and 1: a shorter way takes
 * less.
 */
export class Envelope {
  value = 0
  private stage: 'idle' | 'attack' | 'decay' | 'sustain' | 'release' = 'idle'
  private readonly sampleRate: number
  private attack = 0
  private decay = 0
  private sustain = 1
  private release = 0
  private decayBend = fallBend
  private releaseBend = fallBend
  private end = 0
  private goal = 0
  private factor = 0

  constructor(sampleRate: number) {
    this.sampleRate = sampleRate
  }

  /** A held note follows a new decay and sustain level at once. */
  shape(
    attack: number,
    decay: number,
    sustain: number,
    release: number,
    decayBend = fallBend,
    releaseBend = fallBend,
  ): void {
    this.attack = attack
    this.decay = decay
    this.release = release
    this.decayBend = decayBend
    this.releaseBend = releaseBend
    if (sustain === this.sustain) return
    this.sustain = sustain
    if (this.stage === 'decay' || this.stage === 'sustain') this.move('decay', sustain, decay, decayBend)
  }

  get idle(): boolean {
    return this.stage === 'idle'
  }

  /** Rises from where it stands, so that a repeated note doesn't click. */
  start(): void {
    this.move('attack', 1, this.attack, riseBend)
  }

  /** Give `seconds` to cut the note short. */
  stop(seconds = this.release): void {
    if (this.stage !== 'idle') this.move('release', 0, seconds, this.releaseBend)
  }

  next(): number {
    const { stage } = this
    if (stage === 'sustain' || stage === 'idle') return this.value
    this.value = this.goal + (this.value - this.goal) * this.factor
    if (this.goal > this.end ? this.value >= this.end : this.value <= this.end) this.arrive()
    return this.value
  }

  /** Writes the next `count` values. */
  fill(values: Float32Array, count: number): void {
    for (let i = 0; i < count; ) {
      const { stage, goal, end, factor } = this
      if (stage === 'sustain' || stage === 'idle') {
        values.fill(this.value, i, count)
        return
      }
      const rises = goal > end
      let way = this.value - goal
      let value = this.value
      do {
        way *= factor
        value = goal + way
        values[i++] = value
      } while (i < count && (rises ? value < end : value > end))
      this.value = value
      if (rises ? value >= end : value <= end) {
        this.arrive()
        values[i - 1] = this.value
      }
    }
  }

  reset(): void {
    this.value = 0
    this.stage = 'idle'
  }

  private arrive(): void {
    this.value = this.end
    if (this.stage === 'attack') this.move('decay', this.sustain, this.decay, this.decayBend)
    else this.stage = this.stage === 'decay' ? 'sustain' : 'idle'
  }

  private move(stage: 'attack' | 'decay' | 'release', end: number, seconds: number, bend: number): void {
    this.stage = stage
    this.end = end
    this.goal = end > this.value ? end + bend : end - bend
    this.factor = (bend / (1 + bend)) ** (1 / Math.max(1, seconds * this.sampleRate))
  }
}
