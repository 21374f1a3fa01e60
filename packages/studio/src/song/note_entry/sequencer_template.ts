import { clamp } from '@quavella/qutils/numbers'

/** The cells of the step sequencer. */
export interface SequencerTemplate {
  /** In beats. */
  readonly cellLength: number
  readonly name: string
}

export const quarterSequencerTemplate: SequencerTemplate = { cellLength: 1, name: '1/4' }
export const eightSequencerTemplate: SequencerTemplate = { cellLength: 0.5, name: '1/8' }
export const sixteenthSequencerTemplate: SequencerTemplate = { cellLength: 0.25, name: '1/16' }
export const thirtySecondSequencerTemplate: SequencerTemplate = { cellLength: 0.125, name: '1/32' }

export const sequencerTemplates = [
  quarterSequencerTemplate,
  eightSequencerTemplate,
  sixteenthSequencerTemplate,
  thirtySecondSequencerTemplate,
]

/** Nobody writes steps for so long: the rest of such a region is one cell. */
const mostCells = 20_000

/** Where the cells of a region begin, from its start. With an offset from the grid the first cell is a part of one. */
export function cellStartBeatsForRegion(
  { cellLength }: SequencerTemplate,
  offset: number,
  length: number,
): readonly number[] {
  const count = clamp(Math.floor(length / cellLength), 0, mostCells)
  const whole = Array.from({ length: count }, (_, cell) => offset + cell * cellLength)
  return offset > 0 ? [0, ...whole] : whole
}
