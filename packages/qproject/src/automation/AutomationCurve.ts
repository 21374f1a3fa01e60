import type { ValueScale } from '@quavella/qparam/ValueScale'
import { clamp } from '@quavella/qutils/numbers'
import { APoint } from './APoint.ts'

const tiny = 1e-6
const beatsPerStep = 0.125

export const isLinearCurve = (curve: number): boolean => Math.abs(curve) <= tiny

/**
 * Straight segments that follow the bent one between two points; the last ends at `to`. It is a single one where the
 * scale has no place for an end: logarithmic ones have none for 0 and below.
 */
export function sampleSegment(from: APoint, to: APoint, scale: ValueScale): APoint[] {
  const isStraight =
    isLinearCurve(to.precedingCurve) ||
    Math.abs(to.value - from.value) <= tiny ||
    ![from, to].every(({ value }) => Number.isFinite(scale.normalize(value)))
  if (isStraight) return [to.copy({ precedingCurve: 0 })]
  const beats = to.beat - from.beat
  const steps = clamp(Math.ceil(beats / beatsPerStep), 4, 128)
  return Array.from({ length: steps }, (_, index) => {
    const position = (index + 1) / steps
    return new APoint({
      id: index + 1 === steps ? to.id : `${to.id}:curve:${index + 1}`,
      beat: from.beat + beats * position,
      value: valueAtPositionInSegment(to.precedingCurve, scale, from.value, to.value, position),
    })
  })
}

/** The value at a position, 0 to 1, between two values. Positive curves rise early, negative ones late. */
export function valueAtPositionInSegment(
  curve: number,
  scale: ValueScale,
  from: number,
  to: number,
  position: number,
): number {
  const [start, end] = [scale.normalize(from), scale.normalize(to)]
  const linear = clamp(position, 0, 1)
  const bends = Math.abs(end - start) > tiny && !isLinearCurve(curve)
  return scale.denormalize(start + (end - start) * (bends ? bend(linear, midpointTension(curve)) : linear))
}

/** How much of the change a bent segment has behind it at its middle. */
const midpointTension = (curve: number): number => (clamp(curve, -0.96, 0.96) + 1) / 2

function bend(position: number, tension: number): number {
  const exponent = 2 * Math.log((1 - tension) / tension)
  const range = Math.exp(exponent) - 1
  return Math.abs(range) <= tiny ? position : (Math.exp(exponent * position) - 1) / range
}
