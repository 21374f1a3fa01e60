/*
 * Sends the sound through gain, one table that joins two valve curves, a tilt of two shelves and a
 * second gain, then blends it with the dry signal. The table belongs to the single effect and is
 * written anew when one of the valve controls moves.
 */
import { Band } from '../dsp/Band.ts'
import type { Range } from '../dsp/Control.ts'
import { curve, softClip, valve } from '../dsp/curves.ts'
import { bendFrom, Distortion, writeBend } from '../dsp/Distortion.ts'
import { DryWet } from '../dsp/DryWet.ts'
import { decibelsToGain } from '../dsp/decibels.ts'
import { GlidingGain } from '../dsp/GlidingGain.ts'
import { controlledEffect } from './controlledEffect.ts'
import { withDry } from './withDry.ts'

const gain: Range = [-20, 12, 0]
const tiltFrequency = 700
const triodeBias = 0.35
const pentodeDrive = 2.2

/** Two valves in a row: a triode for even harmonics, a pentode for odd ones. Soft sound keeps its level. */
export const clipperPro = controlledEffect(
  'clipperprofx',
  {
    pentode: [0, 1, 0.4],
    triode: [0, 1, 0.4],
    tilt: [-3, 3, 0],
    inputgain: gain,
    outputgain: gain,
    mix: [0, 1, 1],
  },
  ({ pentode, triode, tilt, inputgain, outputgain, mix }, { sampleRate }, stock) => {
    const input = new GlidingGain()
    // A copy, since writeBend overwrites it later and the stock's own table has to stay as it is.
    const own = bendFrom(stock, softClip).slice()
    const valves = new Distortion(own)
    const low = new Band(sampleRate)
    const high = new Band(sampleRate)
    const output = new GlidingGain()
    const blend = new DryWet(new Distortion())
    const triodeCurve = valve(triodeBias)
    // What a soft sound loses in the bent part of the curve.
    const soft = 0.001 / triodeCurve(0.001)
    // NaN equals nothing, not even itself, so the first tuning is sure to write the table.
    const state = { even: Number.NaN, odd: Number.NaN }
    return withDry(blend, [input, valves, low, high, output], () => {
      const even = triode.value
      const odd = pentode.value
      // Moves of tilt, gains or mix leave the table alone, which spares writing it again.
      if (even !== state.even || odd !== state.odd)
        writeBend(
          curve('both valves', (x) => {
            // Each control fades from the straight line to its valve; with both at 0 the curve is
            // x itself.
            const first = x + (triodeCurve(x) * soft - x) * even
            return first + (softClip(first * pentodeDrive) / pentodeDrive - first) * odd
          }),
          own,
        )
      state.even = even
      state.odd = odd
      input.gain = decibelsToGain(inputgain.value)
      output.gain = decibelsToGain(outputgain.value)
      // The shelves go opposite ways around 700 Hz: tilt 3 means -3 decibels below and +3 above.
      low.lowShelf(tiltFrequency, -tilt.value, 0.4)
      high.highShelf(tiltFrequency, tilt.value, 0.4)
      blend.setMix(mix.value)
    })
  },
)
