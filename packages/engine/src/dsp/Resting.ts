import { RingOut } from './RingOut.ts'
import { isSilent } from './sound.ts'

interface Part {
  process(left: Float32Array, right: Float32Array, frames: number): void
  reset(): void
}

/** Runs a part of an effect only as long as there is something to hear of it. */
export class Resting implements Part {
  private readonly part: Part
  private readonly ringOut: RingOut

  constructor(part: Part, sampleRate: number) {
    this.part = part
    this.ringOut = new RingOut(sampleRate)
    this.ringOut.isOver = true
  }

  get rests(): boolean {
    return this.ringOut.isOver
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const fed = !isSilent(left, right, frames)
    if (!fed && this.ringOut.isOver) return
    this.part.process(left, right, frames)
    this.ringOut.listen(left, right, frames, fed)
  }

  reset(): void {
    this.part.reset()
    this.ringOut.isOver = true
  }
}
