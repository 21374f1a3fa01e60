import type { Stock } from '../Stock.ts'
import { BlockTransform } from './BlockTransform.ts'
import { ImpulseResponse, type SpaceName } from './ImpulseResponse.ts'

/**
 * The beginning of an answer is cut into short blocks, which are ready at once, the rest into ever longer ones. The
 * shortest are as long as the silence before the answer allows.
 */
const lengths = [128, 512, 2048, 8192] as const
/** A length spares work when the answer has more blocks of it than these. */
const fewestBlocks = 11
/** Frequencies whose strongest values stay below this level are left out: the others are 10 dB lower. */
const inaudible = 3e-3

const transforms = new Map<number, BlockTransform>(
  lengths.map((frames) => [frames, new BlockTransform(frames)]),
)
/** One for all who need this length: it keeps nothing from call to call. */
export const blockTransform = (frames: number): BlockTransform => transforms.get(frames) as BlockTransform

/** What two neighbouring blocks answer. */
export interface SpectrumPair {
  /** How many of the lowest frequencies matter. */
  readonly bins: number
  /** Left and right of one block, then of the other. */
  readonly spectra: readonly Float32Array[]
}

/** The blocks of one length. */
export interface ImpulseStage {
  readonly blockFrames: number
  readonly pairs: readonly SpectrumPair[]
}

const known = new WeakMap<Float32Array, readonly ImpulseStage[]>()

/** The answer of a space in stages of ever longer blocks, for all `Convolver`s of that space. */
export function impulseSpectrum(stock: Stock, name: SpaceName, sampleRate: number): readonly ImpulseStage[] {
  const table = stock.table(`space ${name} ${sampleRate}`, () =>
    transform(new ImpulseResponse(name, sampleRate)),
  )
  const stages = known.get(table) ?? unpack(table)
  known.set(table, stages)
  return stages
}

/** For each stage the length of its blocks and the number of pairs, then these, each behind the number of its bins. */
function transform(response: ImpulseResponse): Float32Array<ArrayBuffer> {
  const sides = [new Float32Array(response.frames), new Float32Array(response.frames)] as const
  response.render(...sides)
  const silence = Math.min(...sides.map((samples) => samples.findIndex((sample) => sample !== 0)))
  const shortest = silence < lengths[1] ? lengths[0] : lengths[1]
  const plan = lengths.filter((frames) => frames >= shortest && frames * fewestBlocks < response.frames)
  const pieces = plan.flatMap((blockFrames, stage) => {
    // The first stage answers one block later, so that its blocks are worked on at once, the others two blocks later.
    const start = stage === 0 ? blockFrames : 2 * blockFrames
    const end = 2 * (plan[stage + 1] ?? response.frames)
    const pairCount = Math.ceil((Math.min(end, response.frames) - start) / blockFrames / 2)
    const pairs = Array.from({ length: pairCount }, (_, pair) =>
      transformPair(sides, blockFrames, start + 2 * pair * blockFrames, end),
    )
    return [Float32Array.of(blockFrames, pairCount), ...pairs]
  })
  const table = new Float32Array(pieces.reduce((length, piece) => length + piece.length, 0))
  let at = 0
  for (const piece of pieces) {
    table.set(piece, at)
    at += piece.length
  }
  return table
}

function transformPair(
  sides: readonly Float32Array[],
  blockFrames: number,
  start: number,
  end: number,
): Float32Array {
  const transform = blockTransform(blockFrames)
  const values = new Float64Array(2 * blockFrames)
  const spectra = [start, start + blockFrames].flatMap((from) =>
    sides.map((samples) => {
      const block = new Float32Array(blockFrames)
      block.set(samples.subarray(Math.min(from, end), Math.min(from + blockFrames, end)))
      const spectrum = new Float32Array(2 * blockFrames)
      for (let step = 0; step < transform.steps; step++) transform.forward(step, block, values, spectrum)
      return spectrum
    }),
  )
  const heard = spectra.map((spectrum) => spectrum.findLastIndex((value) => Math.abs(value) >= inaudible))
  const bins = Math.floor(Math.max(...heard) / 2) + 1
  const pair = new Float32Array(1 + 8 * bins)
  pair[0] = bins
  for (const [i, spectrum] of spectra.entries()) pair.set(spectrum.subarray(0, 2 * bins), 1 + 2 * i * bins)
  return pair
}

function unpack(table: Float32Array): readonly ImpulseStage[] {
  const stages: ImpulseStage[] = []
  for (let at = 0; at < table.length; ) {
    const [blockFrames = 0, pairCount = 0] = table.subarray(at)
    at += 2
    const pairs = Array.from({ length: pairCount }, () => {
      const bins = table[at++] as number
      const spectra = [0, 1, 2, 3].map((i) => table.subarray(at + 2 * i * bins, at + 2 * (i + 1) * bins))
      at += 8 * bins
      return { bins, spectra }
    })
    stages.push({ blockFrames, pairs })
  }
  return stages
}
