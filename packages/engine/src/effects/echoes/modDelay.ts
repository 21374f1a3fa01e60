/*
 * Makes echoes whose distance wavers and glides, with the two sides crossing over as the width
 * grows. For a block, the loop keeps the input, reads both lines at a moving distance into the
 * output, mixes a share of that output into the kept input, and writes the sum through the cuts
 * into the lines. Tuning sets how deep the waver is, how the sides cross and what the cuts take;
 * the loop itself looks after the time.
 */
import { DryWet } from '../../dsp/DryWet.ts'
import { DelayLine } from '../../dsp/delays/DelayLine.ts'
import { Cuts } from '../../dsp/filters/Cuts.ts'
import { SmoothedValue } from '../../dsp/SmoothedValue.ts'
import { StereoMatrix } from '../../dsp/StereoMatrix.ts'
import { Swing } from '../../dsp/Swing.ts'
import { copy, mix } from '../../dsp/sound.ts'
import { controlledEffect, type Processor } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'
import { longestEcho, secondsOf } from './echoTime.ts'

const slideSeconds = 0.5
/**
 * Seconds; at full modulation and 48000 frames a second the depth is 168 frames.
 */
const deepestSwing = 0.0035

/** Echoes of an old tape machine: they waver, lose their treble, and slide to a new time. */
export const modDelay = controlledEffect(
  'moddelayfx',
  {
    mix: [0, 1, 0.4],
    feedback: [0, 0.6, 0.3],
    time: [0.05, 4, 0.5],
    brightness: [0, 1, 0.3],
    modulation: [0, 1, 0.5],
    stereowidth: [0, 1, 0],
    lowcut: [0, 1500, 0],
    bpmsync: [0, 1, 0],
  },
  ({ mix: mixture, feedback, time, brightness, modulation, stereowidth, lowcut, bpmsync }, clock, stock) => {
    const { sampleRate } = clock
    const lines = [
      new DelayLine(stock, longestEcho * sampleRate),
      new DelayLine(stock, longestEcho * sampleRate),
    ] as const
    const swings = [new Swing(sampleRate), new Swing(sampleRate, 0.3)] as const
    // NaN stands for no distance yet. The first block then jumps to its time instead of sliding
    // there from an arbitrary one.
    const distance = new SmoothedValue(sampleRate, Number.NaN, slideSeconds)
    const delays = new Float32Array(128)
    const nextLeft = new Float32Array(128)
    const nextRight = new Float32Array(128)
    const spareLeft = new Float32Array(128)
    const spareRight = new Float32Array(128)
    const entrance = new StereoMatrix()
    const returns = new StereoMatrix()
    const cuts = new Cuts(sampleRate)
    const blend = new DryWet()
    for (const swing of swings) swing.rate = 0.7

    /** `distance` goes from `before` to its value, in frames. */
    const readEchoes = (side: number, echoes: Float32Array, before: number, frames: number) => {
      // The whole distance would be too coarse a number to waver smoothly.
      const whole = Math.floor(before)
      const slope = (distance.value * sampleRate - before) / frames
      swings[side]?.fill(delays, frames)
      // Swing plus what lies beyond the whole frames: at 24000.25 the line gets 24000 separately
      // and 0.25 is added here, along with the part of the slide covered so far.
      for (let i = 0; i < frames; i++) delays[i] = (delays[i] as number) + (before - whole + slope * (i + 1))
      lines[side]?.read(echoes, delays, 0, frames, whole)
    }
    const loop = {
      longestPause: longestEcho,
      process(left: Float32Array, right: Float32Array, frames: number) {
        // Stays below the length of the lines by the deepest swing, to leave room for the waver on
        // top.
        const wanted = Math.min(longestEcho - deepestSwing, secondsOf(time.goal, bpmsync.on, clock))
        if (Number.isNaN(distance.value)) distance.jumpTo(wanted)
        else distance.glideTo(wanted)
        // Has to be taken before `skip` moves the distance on, as the slope runs from here to the
        // new value.
        const before = distance.value * sampleRate
        distance.skip(frames)
        // The input is saved first because the echoes are read into `left` and `right`.
        copy(left, nextLeft, frames)
        copy(right, nextRight, frames)
        entrance.process(nextLeft, nextRight, frames)
        readEchoes(0, left, before, frames)
        readEchoes(1, right, before, frames)
        // The echoes are the output by now, so their way back is worked out on copies.
        copy(left, spareLeft, frames)
        copy(right, spareRight, frames)
        returns.process(spareLeft, spareRight, frames)
        mix(spareLeft, nextLeft, frames, 1, 1)
        mix(spareRight, nextRight, frames, 1, 1)
        cuts.process(nextLeft, nextRight, frames)
        lines[0].write(nextLeft, 0, frames)
        lines[1].write(nextRight, 0, frames)
      },
      reset() {
        for (const part of [...lines, ...swings, entrance, returns, cuts]) part.reset()
        // Back to no distance, so that the next sound does not begin with a slide.
        distance.jumpTo(Number.NaN)
      },
    } satisfies Processor
    return withDry(blend, [loop], () => {
      for (const swing of swings) swing.depth = modulation.value * deepestSwing * sampleRate
      // The wider, the more the echoes begin at the left and change sides.
      const width = stereowidth.value
      const crossed = feedback.value * width
      // At width 0 each side feeds its own line. At width 1 the left line gets half of both sides
      // and the right one nothing.
      entrance.set(1 / (1 + width), width / (1 + width), 0, 1 - width)
      // Straight and crossed parts add up to the feedback at any width: 0.3 at width 0.5 is split
      // into 0.15 and 0.15.
      returns.set(feedback.value - crossed, crossed, crossed, feedback.value - crossed)
      // The upper cut runs from 900 Hz at brightness 0 to 16200 Hz at 1, by equal ratios.
      cuts.tune(lowcut.value, 900 * 18 ** brightness.value)
      blend.setBalance(mixture.value)
    })
  },
)
