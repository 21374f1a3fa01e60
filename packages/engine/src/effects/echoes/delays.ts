/*
 * Builds two stereo echo effects from one factory; they differ in name, default time and whether
 * the echoes change sides. For a block, the loop reads the late sound from both echo memories,
 * puts it in place of the input, and writes input plus feedback back through the cuts. So the cuts
 * act once more with each pass, on the first echo too. The untouched sound is mixed in around the
 * loop, not inside it.
 */
import type { Range } from '../../dsp/Control.ts'
import { DryWet } from '../../dsp/DryWet.ts'
import { Echo } from '../../dsp/delays/Echo.ts'
import { Cuts } from '../../dsp/filters/Cuts.ts'
import { controlledEffect, type Processor } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'
import { longestEcho, secondsOf } from './echoTime.ts'

const share: Range = [0, 1, 0.5]
const ranges = (time: number) => ({
  time: [0.05, 4, time] as const,
  /** How much of an echo comes back in the next one. */
  mix: [0, 0.6, 0.3] as const,
  drywetmix: share,
  lowcut: [0, 1500, 0] as const,
  highcut: [500, 20000, 20000] as const,
  bpmsync: [0, 1, 0] as const,
})

/** Echoes that lose tone each time. In turns, they come from the left first, then from the other side each time. */
const echoes = (name: string, time: number, inTurns: boolean) =>
  controlledEffect(name, ranges(time), ({ time, mix, drywetmix, lowcut, highcut, bpmsync }, clock, stock) => {
    const leftEcho = new Echo(stock, clock.sampleRate, longestEcho)
    const rightEcho = new Echo(stock, clock.sampleRate, longestEcho)
    const cuts = new Cuts(clock.sampleRate)
    const blend = new DryWet()
    // These carry one block from reading to writing, so a block may not be longer than 128 frames.
    const nextLeft = new Float32Array(128)
    const nextRight = new Float32Array(128)
    const loop = {
      longestPause: longestEcho,
      process(left: Float32Array, right: Float32Array, frames: number) {
        // Takes the goal of the control, not a value on its way there. At 48000 frames a second,
        // 0.25 s make 12000 frames.
        const delay = secondsOf(time.goal, bpmsync.on, clock) * clock.sampleRate
        leftEcho.delay = delay
        rightEcho.delay = delay
        // Reading has to come before writing, because what is written is made from what is read
        // here.
        leftEcho.read(nextLeft, frames)
        rightEcho.read(nextRight, frames)
        if (inTurns) takeTurns(left, right, nextLeft, nextRight, frames, mix.before, mix.value)
        else {
          repeat(left, nextLeft, frames, mix.before, mix.value)
          repeat(right, nextRight, frames, mix.before, mix.value)
        }
        cuts.process(nextLeft, nextRight, frames)
        leftEcho.write(nextLeft, frames)
        rightEcho.write(nextRight, frames)
      },
      reset() {
        for (const part of [leftEcho, rightEcho, cuts]) part.reset()
      },
    } satisfies Processor
    return withDry(blend, [loop], () => {
      cuts.tune(lowcut.value, highcut.value)
      blend.setBalance(drywetmix.value)
    })
  })

/** Gives the echo, and leaves what is to come back in the next one. The feedback moves in a straight line. */
function repeat(samples: Float32Array, echo: Float32Array, frames: number, from: number, to: number): void {
  // With i + 1 in the loop the last frame arrives at `to`, so feedback going from 0.2 to 0.3 ends
  // the block at 0.3 without a step.
  const step = (to - from) / frames
  for (let i = 0; i < frames; i++) {
    const sample = samples[i] as number
    const late = echo[i] as number
    samples[i] = late
    echo[i] = sample + late * (from + step * (i + 1))
  }
}

/** The same for echoes that change sides. */
function takeTurns(
  left: Float32Array,
  right: Float32Array,
  leftEcho: Float32Array,
  rightEcho: Float32Array,
  frames: number,
  from: number,
  to: number,
): void {
  const step = (to - from) / frames
  for (let i = 0; i < frames; i++) {
    const feedback = from + step * (i + 1)
    // New sound enters as mono and on the left only. With a feedback of 0.5 a click of 1 is heard
    // at 1 on the left, 0.5 on the right, then 0.25 on the left.
    const middle = ((left[i] as number) + (right[i] as number)) / 2
    const lateLeft = leftEcho[i] as number
    const lateRight = rightEcho[i] as number
    left[i] = lateLeft
    right[i] = lateRight
    leftEcho[i] = middle + lateRight * feedback
    rightEcho[i] = lateLeft * feedback
  }
}

export const delay = echoes('delayfx', 0.5, false)
export const stereoDelay = echoes('stereodelayfx', 0.468, true)
