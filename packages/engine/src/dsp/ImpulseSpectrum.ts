import { ImpulseResponse, type SpaceName, silentFrames } from './ImpulseResponse.ts'
import { realFft } from './RealFft.ts'
import { StereoSpectrum } from './StereoSpectrum.ts'

/** The beginning of an answer is cut into short blocks, which are ready at once, the rest into ever longer ones. */
export const shortFrames = silentFrames
export const middleFrames = 1024
export const longFrames = 4096
/** These blocks answer two of their lengths later: one to gather a block, one to work on it. */
const middleStart = 2 * middleFrames
const longStart = 2 * longFrames
const inaudible = 4e-4
const renderedAtOnce = 256

/** An impulse response for a `Convolver`. Long blocks are made one after the other, while the first sound comes. */
export class ImpulseSpectrum {
  /** An even number of blocks, as are the others. */
  readonly short: readonly StereoSpectrum[]
  readonly middle: readonly StereoSpectrum[]
  readonly long: readonly StereoSpectrum[]
  private readonly response: ImpulseResponse
  private readonly longFft = realFft(2 * longFrames)
  private readonly left = new Float32Array(2 * longFrames)
  private readonly right = new Float32Array(2 * longFrames)
  private readonly pieces: readonly (readonly [Float32Array, Float32Array])[]
  private ready = 0
  private step = 0

  constructor(name: SpaceName, sampleRate: number) {
    this.response = new ImpulseResponse(name, sampleRate)
    const left = new Float32Array(longStart)
    const right = new Float32Array(longStart)
    this.response.render(left, right)
    this.short = cut(left, right, shortFrames, shortFrames, middleStart)
    this.middle = cut(left, right, middleFrames, middleStart, longStart)
    this.long = Array.from(
      { length: countBlocks(this.response.frames - longStart, longFrames) },
      () => new StereoSpectrum(longFrames + 1),
    )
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
}

/** An even number, since two are multiplied at once. */
const countBlocks = (frames: number, blockFrames: number): number =>
  2 * Math.ceil(Math.max(0, frames) / blockFrames / 2)

/** The spectra of what lies between two frames. */
function cut(
  left: Float32Array,
  right: Float32Array,
  blockFrames: number,
  start: number,
  end: number,
): readonly StereoSpectrum[] {
  const fft = realFft(2 * blockFrames)
  const block = new Float32Array(2 * blockFrames)
  return Array.from({ length: countBlocks(end - start, blockFrames) }, (_, i) => {
    const spectrum = new StereoSpectrum(blockFrames + 1)
    const from = Math.min(end, start + i * blockFrames)
    const to = Math.min(end, from + blockFrames)
    block.fill(0)
    block.set(left.subarray(from, to))
    spectrum.transformLeft(fft, block)
    block.set(right.subarray(from, to))
    spectrum.transformRight(fft, block)
    return spectrum
  })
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
