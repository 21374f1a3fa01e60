/** The frequency of a filter that moves all the time, as voices of synthesizers have it. */
export abstract class SweptFilter {
  /** The tangent of half the angle that the frequency turns by in a sample. */
  protected g = 0
  protected gStep = 0
  private readonly halfTurn: number
  private readonly top: number

  constructor(sampleRate: number) {
    this.halfTurn = Math.PI / sampleRate
    this.top = sampleRate * 0.46
  }

  /** Reaches the frequency after `frames` samples, by when the next call has to come; 0 takes it at once. */
  sweepTo(frequency: number, frames: number): void {
    const g = Math.tan(this.halfTurn * Math.min(Math.max(frequency, 8), this.top))
    if (frames === 0) this.g = g
    this.gStep = frames === 0 ? 0 : (g - this.g) / frames
  }
}
