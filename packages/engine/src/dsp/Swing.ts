/** A slow sine around a centre. A new centre and depth take over within a block. */
export class Swing {
  centre = 0
  /** From the centre to either end. */
  depth = 0
  private readonly sampleRate: number
  private readonly startPhase: number
  /** Where in its period the sine stands, from 0 to 1. */
  private phase: number
  private step = 0
  private formerCentre = Number.NaN
  private formerDepth = 0

  /** `phase` is where in its period the sine starts, from 0 to 1. */
  constructor(sampleRate: number, phase = 0) {
    this.sampleRate = sampleRate
    this.phase = phase
    this.startPhase = phase
  }

  set rate(frequency: number) {
    this.step = frequency / this.sampleRate
  }

  fill(values: Float32Array, frames: number): void {
    values.fill(0, 0, frames)
    this.addTo(values, frames)
  }

  addTo(values: Float32Array, frames: number): void {
    if (Number.isNaN(this.formerCentre)) {
      this.formerCentre = this.centre
      this.formerDepth = this.depth
    }
    let centre = this.formerCentre
    let depth = this.formerDepth
    const centreStep = (this.centre - centre) / frames
    const depthStep = (this.depth - depth) / frames
    this.formerCentre = this.centre
    this.formerDepth = this.depth
    // A pointer that turns by the same angle with each sample.
    const turnX = Math.cos(2 * Math.PI * this.step)
    const turnY = Math.sin(2 * Math.PI * this.step)
    let x = Math.cos(2 * Math.PI * this.phase)
    let y = Math.sin(2 * Math.PI * this.phase)
    for (let i = 0; i < frames; i++) {
      centre += centreStep
      depth += depthStep
      values[i] = (values[i] as number) + centre + depth * y
      const before = x
      x = x * turnX - y * turnY
      y = before * turnY + y * turnX
    }
    this.phase = (this.phase + this.step * frames) % 1
  }

  reset(): void {
    this.phase = this.startPhase
    this.formerCentre = Number.NaN
  }
}
