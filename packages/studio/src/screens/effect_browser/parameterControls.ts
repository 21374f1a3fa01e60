import type { ParamFactory, ParamLookup } from '@quavella/qparam/ParamFactory'
import { paramSlopeLinear } from '@quavella/qparam/ParamSlope'
import type { ITempo } from '@quavella/qtime/ITempo'
import { NoteFraction } from '@quavella/qtime/NoteFraction'

/** A value to choose, and how it is called. */
export interface Choice {
  readonly value: number
  readonly label: string
}

/** In beats. */
const delayTimes = [4, 3, 8 / 3, 2, 1.5, 4 / 3, 1, 0.75, 2 / 3, 0.5, 0.375, 1 / 3, 0.25, 0.1875, 1 / 6, 0.125]
const { Sixteenth, Eighth, Quarter, Half, Whole } = NoteFraction
const sweepTimes = [Sixteenth, Eighth, Quarter, Half, Whole]

const delays = new Set(['delayfx', 'moddelayfx', 'stereodelayfx'])

/** What the parameter can be, when it is one of a few; a time in the song's tempo counts in notes. */
export function choicesOf(
  effectId: string,
  { name, options }: ParamFactory,
  lookup: ParamLookup,
  tempo: ITempo,
): readonly Choice[] | undefined {
  if (delays.has(effectId) && name === 'time' && lookup('bpmsync') === 1) {
    return delayTimes.map((value) => ({ value, label: delayText(value, tempo) }))
  }
  if (effectId === 'spaceshifterfx' && name === 'lfo_rate' && lookup('lfo_sync') === 1) {
    return sweepTimes.map(({ label }, value) => ({ value, label }))
  }
  return options?.size ? Array.from(options, ([label, value]) => ({ value, label })) : undefined
}

/** In eighths the shortest delay is a sixty-fourth note, which durations have no text for. */
function delayText(beats: number, tempo: ITempo): string {
  const text = tempo.roundDecimalBeatToString(beats)
  return text === '0' ? `1/${tempo.timeSignature.beatUnit / beats} note` : text
}

/** The choice closest to a value, which may lie between them. */
export const nearestChoice = (choices: readonly Choice[], value: number): Choice =>
  choices.reduce((best, choice) =>
    Math.abs(choice.value - value) < Math.abs(best.value - value) ? choice : best,
  )

/** How far one tick of a wheel turns the parameter, as a share of its whole travel. */
export function stepOf({ stepSize, slope, min, max, range }: ParamFactory): number {
  if (stepSize !== undefined) return stepSize / range.length
  const width = Math.abs(max - min)
  if (slope !== paramSlopeLinear || !Number.isInteger(width) || width > 100) return 0.01
  return width < 10 ? width / 100 : 1 / width
}

/** The value at a place of the parameter's travel; one that moves in steps never lies between them. */
export function valueAt(parameter: ParamFactory, position: number): number {
  const { min, stepSize } = parameter
  const value = parameter.denormalizeValue(position)
  return stepSize === undefined ? value : min + Math.round((value - min) / stepSize) * stepSize
}

/** What a wheel says of a value. Next to nothing has no sign: "0.0 dB", and not "-0.0 dB". */
export const textOf = (parameter: ParamFactory, value: number, lookup: ParamLookup, tempo: ITempo): string =>
  parameter.formatValue(value, lookup, tempo).replace(/^[-+](?=0(\.0+)?(?![\d.]))/, '')
