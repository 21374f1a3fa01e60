import { Convolver } from './Convolver.ts'
import type { SpaceName } from './ImpulseResponse.ts'
import { impulseSpectrum } from './ImpulseSpectrum.ts'
import { copy, mix } from './sound.ts'

const leaveSeconds = 0.1
/** How much of each channel is heard from the other side too. */
const crossed = 0.2

/** The reverberation of a space. Another space takes over while the first one fades. */
export class SpaceReverb {
  private readonly sampleRate: number
  private space: SpaceName
  private current: Convolver
  private former: Convolver | undefined
  private fading = 0
  /** Whether there is something to fade. */
  private heard = false
  private readonly left = new Float32Array(128)
  private readonly right = new Float32Array(128)

  constructor(sampleRate: number, space: SpaceName) {
    this.sampleRate = sampleRate
    this.space = space
    this.current = new Convolver(impulseSpectrum(space, sampleRate))
  }

  /** Takes memory, so not while a block is made. */
  enter(space: SpaceName): void {
    if (space === this.space) return
    this.space = space
    if (this.heard && this.fading === 0) {
      this.former = this.current
      this.fading = 1
    }
    this.current = new Convolver(impulseSpectrum(space, this.sampleRate))
  }

  /** Replaces the sound by its reverberation. */
  process(left: Float32Array, right: Float32Array, frames: number): void {
    this.heard = true
    for (let i = 0; i < frames; i++) {
      const l = left[i] as number
      const r = right[i] as number
      left[i] = l + (r - l) * crossed
      right[i] = r + (l - r) * crossed
    }
    if (!this.former) {
      this.current.process(left, right, frames)
      return
    }
    copy(left, this.left, frames)
    copy(right, this.right, frames)
    this.current.process(left, right, frames)
    this.former.process(this.left, this.right, frames)
    const to = Math.max(0, this.fading - frames / (leaveSeconds * this.sampleRate))
    mix(this.left, left, frames, this.fading, to)
    mix(this.right, right, frames, this.fading, to)
    this.fading = to
    if (to === 0) this.former = undefined
  }

  reset(): void {
    this.current.reset()
    this.former = undefined
    this.fading = 0
    this.heard = false
  }
}
