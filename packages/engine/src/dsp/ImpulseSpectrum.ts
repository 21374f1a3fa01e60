import { ImpulseResponse, type SpaceName, silentFrames } from './ImpulseResponse.ts'
import { RealFft } from './RealFft.ts'
import { StereoSpectrum } from './StereoSpectrum.ts'

/** The early part of an answer is cut into short blocks, which are ready at once, the rest into long ones. */
export const shortFrames = silentFrames
export const longFrames = 2048
/** Long blocks answer two of their lengths later: one to gather a block, one to work on it. */
const longStart = 2 * longFrames
const inaudible = 4e-4
const renderedAtOnce = 256

/** An impulse response for a `Convolver`. Long blocks are made one after the other, while the first sound comes. */
export class ImpulseSpectrum {
  /** An even number of blocks, as are the long ones. */
  readonly short: readonly StereoSpectrum[]
  readonly long: readonly StereoSpectrum[]
  private readonly response: ImpulseResponse
  private readonly longFft = new RealFft(2 * longFrames)
  private readonly left = new Float32Array(2 * longFrames)
  private readonly right = new Float32Array(2 * longFrames)
  private readonly pieces: readonly (readonly [Float32Array, Float32Array])[]
  private ready = 0
  private step = 0

  constructor(name: SpaceName, sampleRate: number) {
    this.response = new ImpulseResponse(name, sampleRate)
    this.short = this.createShort()
    const count = 2 * Math.ceil(Math.max(0, this.response.frames - longStart) / longFrames / 2)
    this.long = Array.from({ length: count }, () => new StereoSpectrum(longFrames + 1))
    this.pieces = Array.from({ length: longFrames / renderedAtOnce }, (_, i) => {
      const piece = (samples: Float32Array) => samples.subarray(i * renderedAtOnce, (i + 1) * renderedAtOnce)
      return [piece(this.left), piece(this.right)]
    })
  }

  /** Does a small part of what is missing. Called for each short block, it stays ahead of every sound. */
  advance(): void {
    const spectrum = this.long[this.ready]
    if (!spectrum) return
    const piece = this.pieces[this.step++]
    if (piece) this.response.render(piece[0], piece[1])
    else if (this.step === this.pieces.length + 1) spectrum.transformLeft(this.longFft, this.left)
    else {
      spectrum.transformRight(this.longFft, this.right)
      spectrum.trim(inaudible)
      this.ready++
      this.step = 0
    }
  }

  private createShort(): readonly StereoSpectrum[] {
    // The last of these blocks stays empty: there the long ones begin.
    const left = new Float32Array(longStart + shortFrames)
    const right = new Float32Array(longStart + shortFrames)
    this.response.render(left.subarray(0, longStart), right.subarray(0, longStart))
    const fft = new RealFft(2 * shortFrames)
    const block = new Float32Array(2 * shortFrames)
    return Array.from({ length: longStart / shortFrames }, (_, i) => {
      const spectrum = new StereoSpectrum(shortFrames + 1)
      const start = (i + 1) * shortFrames
      block.set(left.subarray(start, start + shortFrames))
      spectrum.transformLeft(fft, block)
      block.set(right.subarray(start, start + shortFrames))
      spectrum.transformRight(fft, block)
      return spectrum
    })
  }
}

const made = new Map<string, ImpulseSpectrum>()

/** Reverbs in the same space share its spectrum. */
export function impulseSpectrum(name: SpaceName, sampleRate: number): ImpulseSpectrum {
  const key = `${name} ${sampleRate}`
  const known = made.get(key)
  if (known) return known
  const spectrum = new ImpulseSpectrum(name, sampleRate)
  made.set(key, spectrum)
  return spectrum
}
