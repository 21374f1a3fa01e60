import { ImpulseResponse, type SpaceName, silentFrames } from './ImpulseResponse.ts'
import { realFft } from './RealFft.ts'
import { StereoSpectrum } from './StereoSpectrum.ts'
import type { Stock } from './Stock.ts'

/** The beginning of an answer is cut into short blocks, which are ready at once, the rest into ever longer ones. */
export const shortFrames = silentFrames
export const middleFrames = 1024
export const longFrames = 4096
/** These blocks answer two of their lengths later: one to gather a block, one to work on it. */
const middleStart = 2 * middleFrames
const longStart = 2 * longFrames
const inaudible = 4e-4

/** The spectra of an impulse response, for all `Convolver`s of the same space. */
export class ImpulseSpectrum {
  /** An even number of blocks, as are the others. */
  readonly short: readonly StereoSpectrum[]
  readonly middle: readonly StereoSpectrum[]
  readonly long: readonly StereoSpectrum[]

  /** `table` holds block after block, each behind the number of its bins that matter. */
  constructor(table: Float32Array) {
    let at = 0
    const take = (blockFrames: number, count: number) =>
      Array.from({ length: count }, () => {
        const spectrum = new StereoSpectrum(blockFrames + 1, table.subarray(at + 1), table[at])
        at += sizeOf(blockFrames)
        return spectrum
      })
    this.short = take(shortFrames, countBlocks(middleStart - shortFrames, shortFrames))
    this.middle = take(middleFrames, countBlocks(longStart - middleStart, middleFrames))
    this.long = take(longFrames, (table.length - at) / sizeOf(longFrames))
  }
}

const sizeOf = (blockFrames: number): number => 1 + StereoSpectrum.sizeFor(blockFrames + 1)

/** An even number, since two are multiplied at once. */
const countBlocks = (frames: number, blockFrames: number): number =>
  2 * Math.ceil(Math.max(0, frames) / blockFrames / 2)

const known = new WeakMap<Float32Array, ImpulseSpectrum>()

export function impulseSpectrum(stock: Stock, name: SpaceName, sampleRate: number): ImpulseSpectrum {
  const table = stock.table(`space ${name} ${sampleRate}`, () =>
    transform(new ImpulseResponse(name, sampleRate)),
  )
  const made = known.get(table) ?? new ImpulseSpectrum(table)
  known.set(table, made)
  return made
}

function transform(response: ImpulseResponse): Float32Array<ArrayBuffer> {
  const left = new Float32Array(response.frames)
  const right = new Float32Array(response.frames)
  response.render(left, right)
  const stages = [
    [shortFrames, shortFrames, middleStart],
    [middleFrames, middleStart, longStart],
    [longFrames, longStart, response.frames],
  ] as const
  const size = stages.reduce(
    (sum, [blockFrames, start, end]) => sum + countBlocks(end - start, blockFrames) * sizeOf(blockFrames),
    0,
  )
  const table = new Float32Array(size)
  let at = 0
  for (const [blockFrames, start, end] of stages) {
    const fft = realFft(2 * blockFrames)
    const block = new Float32Array(2 * blockFrames)
    for (let i = 0; i < countBlocks(end - start, blockFrames); i++) {
      const spectrum = new StereoSpectrum(blockFrames + 1, table.subarray(at + 1))
      const from = Math.min(end, start + i * blockFrames)
      const to = Math.min(end, from + blockFrames)
      block.fill(0)
      block.set(left.subarray(from, to))
      spectrum.transformLeft(fft, block)
      block.set(right.subarray(from, to))
      spectrum.transformRight(fft, block)
      if (blockFrames === longFrames) spectrum.trim(inaudible)
      table[at] = spectrum.bins
      at += sizeOf(blockFrames)
    }
  }
  return table
}
