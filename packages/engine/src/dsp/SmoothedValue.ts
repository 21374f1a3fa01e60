/** A parameter that reaches each new value in a straight line, so that nothing clicks. */
export class SmoothedValue {
  /** Where it stands after the latest `skip`. */
  value: number
  private target: number
  private slope = 0
  private left = 0
  private readonly rampFrames: number

  constructor(sampleRate: number, value: number, seconds = 0.01) {
    this.value = value
    this.target = value
    this.rampFrames = Math.max(1, Math.round(seconds * sampleRate))
  }

  /** Whether the value has arrived. */
  get still(): boolean {
    return this.left === 0
  }

  /** What is no finite number changes nothing: it would spoil all that sounds. */
  glideTo(target: number, frames = this.rampFrames): void {
    if (target === this.target || !Number.isFinite(target)) return
    this.target = target
    this.left = frames
    this.slope = (target - this.value) / this.left
  }

  jumpTo(value: number): void {
    this.value = value
    this.target = value
    this.left = 0
  }

  /** Takes the value that it was gliding to. */
  settle(): void {
    this.jumpTo(this.target)
  }

  /** Goes on by `frames` samples at once. */
  skip(frames: number): number {
    if (this.left > 0) {
      this.left = Math.max(0, this.left - frames)
      this.value = this.left === 0 ? this.target : this.target - this.slope * this.left
    }
    return this.value
  }
}
