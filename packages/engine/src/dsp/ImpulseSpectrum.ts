import { BlockTransform } from './BlockTransform.ts'
import { ImpulseResponse, type SpaceName } from './ImpulseResponse.ts'
import type { Stock } from './Stock.ts'

/**
 * The beginning of an answer is cut into short blocks, which are ready at once, the rest into longer ones. The shortest
 * are as long as the silence before the answer allows.
 */
const plans = [
  [512, 4096],
  [128, 512, 4096],
] as const
/** Frequencies that stay below this level are left out. */
const inaudible = 4e-4

const transforms = new Map([128, 512, 4096].map((frames) => [frames, new BlockTransform(frames)]))
/** One for all who need this length: it keeps nothing from call to call. */
export const blockTransform = (frames: number): BlockTransform => transforms.get(frames) as BlockTransform

/** What two neighbouring blocks answer: left and right of one, then of the other, each real and imaginary. */
export interface SpectrumPair {
  /** How many of the lowest frequencies matter. */
  readonly bins: number
  readonly values: readonly Float32Array[]
}

/** The blocks of one length. */
export interface ImpulseStage {
  readonly blockFrames: number
  readonly pairs: readonly SpectrumPair[]
}

/** The first stage answers one block later, so that its blocks are worked on at once, the others two blocks later. */
const startOf = (plan: readonly number[], stage: number): number =>
  (plan[stage] as number) * (stage === 0 ? 1 : 2)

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
  const plan = plans.find(([shortest]) => shortest <= silence) ?? plans[1]
  const pieces = plan.flatMap((blockFrames, stage) => {
    const start = startOf(plan, stage)
    const end = stage + 1 < plan.length ? startOf(plan, stage + 1) : response.frames
    const pairCount = Math.ceil(Math.max(0, end - start) / blockFrames / 2)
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
  const values = [start, start + blockFrames].flatMap((from) =>
    sides.flatMap((samples) => {
      const block = new Float32Array(blockFrames)
      block.set(samples.subarray(Math.min(from, end), Math.min(from + blockFrames, end)))
      const real = new Float32Array(blockFrames)
      const imaginary = new Float32Array(blockFrames)
      blockTransform(blockFrames).forward(block, real, imaginary)
      return [real, imaginary]
    }),
  )
  let bins = blockFrames
  while (bins > 0 && values.every((parts) => Math.abs(parts[bins - 1] as number) < inaudible)) bins--
  const pair = new Float32Array(1 + values.length * bins)
  pair[0] = bins
  values.forEach((parts, i) => void pair.set(parts.subarray(0, bins), 1 + i * bins))
  return pair
}

function unpack(table: Float32Array): readonly ImpulseStage[] {
  const stages: ImpulseStage[] = []
  for (let at = 0; at < table.length; ) {
    const [blockFrames = 0, pairCount = 0] = table.subarray(at)
    at += 2
    const pairs = Array.from({ length: pairCount }, () => {
      const bins = table[at++] as number
      const values = Array.from({ length: 8 }, (_, i) => table.subarray(at + i * bins, at + (i + 1) * bins))
      at += 8 * bins
      return { bins, values }
    })
    stages.push({ blockFrames, pairs })
  }
  return stages
}
