/*
 * Bends sound with one soft curve whose bias and drive come from two controls, then tilts its tone
 * and sets its level. The result is blended with a dry path that has a curveless distortion with
 * the same "times" as the valve.
 */
import type { Range } from '../../dsp/Control.ts'
import { DryWet } from '../../dsp/DryWet.ts'
import { decibelsToGain } from '../../dsp/decibels.ts'
import { Band } from '../../dsp/filters/Band.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import { bendFrom } from '../../dsp/valves/Bend.ts'
import { softClip } from '../../dsp/valves/curves.ts'
import { Distortion } from '../../dsp/valves/Distortion.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'

const gain: Range = [-20, 12, 0]
const tiltFrequency = 700
const mostBias = 0.35
const mostDrive = 2.2

/**
 * Slope of the curve around the bias, measured across a span of 0.002.
 */
const slopeAt = (bias: number) => (softClip(bias + 0.001) - softClip(bias - 0.001)) / 0.002

/**
 * A triode's share bends one half of a wave sooner than the other, for even harmonics; a pentode's bends both firmly, for
 * odd ones. Soft sound keeps its level.
 */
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
    const valve = new Distortion(bendFrom(stock, softClip))
    const plain = new Distortion()
    valve.times = 2
    plain.times = 2
    const input = new GlidingGain()
    const low = new Band(sampleRate)
    const high = new Band(sampleRate)
    const output = new GlidingGain()
    const blend = new DryWet(plain)
    return withDry(blend, [input, valve, low, high, output], () => {
      // Either control at 1 makes the share 1; the defaults give 1 - 0.6 * 0.6 = 0.64.
      const share = 1 - (1 - triode.value) * (1 - pentode.value)
      valve.bias = mostBias * triode.value
      valve.drive = 1 + (mostDrive - 1) * pentode.value
      // Drive times slope is the gain that soft sound gets from the curve. Dividing by it makes
      // the bent and plain shares add up to 1, so bias and drive have to be set first.
      valve.bent = share / (valve.drive * slopeAt(valve.bias))
      valve.plain = 1 - share
      input.gain = decibelsToGain(inputgain.value)
      output.gain = decibelsToGain(outputgain.value)
      // Opposite shelves: a tilt of 3 takes 3 dB from the lows and adds 3 dB to the highs.
      low.lowShelf(tiltFrequency, -tilt.value, 0.4)
      high.highShelf(tiltFrequency, tilt.value, 0.4)
      blend.setMix(mix.value)
    })
  },
)
