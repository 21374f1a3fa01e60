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

/** Where the cells of a region begin, from its start. With an offset from the grid the first cell is a part of one. */
export function cellStartBeatsForRegion(
  { cellLength }: SequencerTemplate,
  offset: number,
  length: number,
): readonly number[] {
  const count = Math.max(0, Math.floor(length / cellLength))
  const whole = Array.from({ length: count }, (_, cell) => offset + cell * cellLength)
  return offset > 0 ? [0, ...whole] : whole
}
