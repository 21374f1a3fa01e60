import { copy } from './sound.ts'

interface Part {
  process(left: Float32Array, right: Float32Array, frames: number): void
  reset(): void
}

/** Keeps a block as it came and mixes it with what an effect has made of it. New shares take over within a block. */
export class DryWet {
  private readonly left = new Float32Array(128)
  private readonly right = new Float32Array(128)
  private dry = 0
  /** The share of what the effect has made. */
  wet = 1
  private formerDry = Number.NaN
  private formerWet = Number.NaN
  private readonly dryPath: Part | undefined

  /** `dryPath` is what the dry sound goes through, to stay in phase with the wet one. */
  constructor(dryPath?: Part) {
    this.dryPath = dryPath
  }

  set(dry: number, wet: number): void {
    this.dry = dry
    this.wet = wet
  }

  /** For wet sound that resembles the dry: levels add up. */
  setMix(mix: number): void {
    this.set(1 - mix, mix)
  }

  /** For wet sound with other phases: powers add up. */
  setPowerMix(mix: number): void {
    this.set(Math.cos((mix * Math.PI) / 2), Math.sin((mix * Math.PI) / 2))
  }

  /** For echoes and reverberation: up to the middle the sound itself stays as it is. */
  setBalance(mix: number, wetLevel = 1): void {
    this.set(Math.min(1, 2 - 2 * mix), wetLevel * Math.min(1, 2 * mix))
  }

  /** Whether the dry sound stays as it is: there is nothing to do while the effect is silent. */
  get leavesDry(): boolean {
    return this.dry === 1 && !(this.formerDry < 1)
  }

  keep(left: Float32Array, right: Float32Array, frames: number): void {
    copy(left, this.left, frames)
    copy(right, this.right, frames)
    if (this.dryPath && (this.dry > 0 || this.formerDry > 0))
      this.dryPath.process(this.left, this.right, frames)
  }

  blend(left: Float32Array, right: Float32Array, frames: number): void {
    const { left: keptLeft, right: keptRight } = this
    let dry = Number.isNaN(this.formerDry) ? this.dry : this.formerDry
    let wet = Number.isNaN(this.formerWet) ? this.wet : this.formerWet
    const dryStep = (this.dry - dry) / frames
    const wetStep = (this.wet - wet) / frames
    this.formerDry = this.dry
    this.formerWet = this.wet
    for (let i = 0; i < frames; i++) {
      dry += dryStep
      wet += wetStep
      left[i] = (left[i] as number) * wet + (keptLeft[i] as number) * dry
      right[i] = (right[i] as number) * wet + (keptRight[i] as number) * dry
    }
  }

  /** The next shares hold at once. */
  reset(): void {
    this.dryPath?.reset()
    this.formerDry = Number.NaN
    this.formerWet = Number.NaN
  }
}
