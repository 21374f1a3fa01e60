import { dropDenormals } from '../dropDenormals.ts'

const stages = 6

/** A row of allpasses for one channel with one common frequency: mixed with the dry sound it makes three notches. */
export class Allpasses {
  private readonly state = new Float64Array(stages)
  private readonly halfTurn: number
  private coefficient = 0
  private last = 0

  constructor(sampleRate: number) {
    this.halfTurn = Math.PI / sampleRate
  }

  /** `frequency` is reached at the end of the samples `from` up to `to`. */
  process(samples: Float32Array, from: number, to: number, frequency: number, feedback: number): void {
    const { state } = this
    const tan = Math.tan(this.halfTurn * frequency)
    const goal = (tan - 1) / (tan + 1)
    let a = this.coefficient === 0 ? goal : this.coefficient
    const step = (goal - a) / (to - from)
    for (let i = from; i < to; i++) {
      a += step
      let sample = (samples[i] as number) + this.last * feedback
      for (let stage = 0; stage < stages; stage++) {
        const out = a * sample + (state[stage] as number)
        state[stage] = sample - a * out
        sample = out
      }
      this.last = sample
      samples[i] = sample
    }
    this.coefficient = goal
    dropDenormals(state)
  }

  reset(): void {
    this.state.fill(0)
    this.coefficient = 0
    this.last = 0
  }
}
