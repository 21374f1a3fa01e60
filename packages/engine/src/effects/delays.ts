/*
 * Makes two echo effects from one loop: a plain delay for each side, and one whose echoes change
 * sides. In each block the loop reads the echoes that are due, mixes them with the input, cuts the
 * result and writes it back. The echoes replace the input, and withDry blends the dry sound in
 * again.
 */
import type { Range } from '../dsp/Control.ts'
import { Cuts } from '../dsp/Cuts.ts'
import { DryWet } from '../dsp/DryWet.ts'
import { Echo } from '../dsp/Echo.ts'
import { controlledEffect, type Processor } from './controlledEffect.ts'
import { longestEcho, secondsOf } from './echoTime.ts'
import { withDry } from './withDry.ts'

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
    // Room for the longest echo is taken at once, so a change of time needs no new memory.
    const leftEcho = new Echo(stock, clock.sampleRate, longestEcho)
    const rightEcho = new Echo(stock, clock.sampleRate, longestEcho)
    const cuts = new Cuts(clock.sampleRate)
    const blend = new DryWet()
    const nextLeft = new Float32Array(128)
    const nextRight = new Float32Array(128)
    const loop = {
      longestPause: longestEcho,
      process(left: Float32Array, right: Float32Array, frames: number) {
        // Worked out in each block instead of in the tuning function below, because it depends on
        // the clock as well as on the controls.
        const delay = secondsOf(time.goal, bpmsync.on, clock) * clock.sampleRate
        leftEcho.delay = delay
        rightEcho.delay = delay
        // Reading comes before writing, so an echo must be longer than a block. Unsynced, the
        // shortest is 0.05 seconds, which is 2400 frames at 48000 Hz against a block of at most
        // 128.
        leftEcho.read(nextLeft, frames)
        rightEcho.read(nextRight, frames)
        const step = mix.stepOver(frames)
        let feedback = mix.before
        for (let i = 0; i < frames; i++) {
          // The feedback moves a little with each frame, so that a turn of the control doesn't
          // click.
          feedback += step
          const l = left[i] as number
          const r = right[i] as number
          const echoL = nextLeft[i] as number
          const echoR = nextRight[i] as number
          // The buffers held the echoes and now take what goes back into the lines. In turns, both
          // inputs enter on the left and the right is fed by the left alone: at feedback 0.3 a
          // click sounds left at 1, right at 0.3, then left at 0.09.
          nextLeft[i] = inTurns ? (l + r) / 2 + echoR * feedback : l + echoL * feedback
          nextRight[i] = inTurns ? echoL * feedback : r + echoR * feedback
          left[i] = echoL
          right[i] = echoR
        }
        // The cuts lie within the loop, so the second echo has passed them twice.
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

export const delay = echoes('delayfx', 0.5, false)
export const stereoDelay = echoes('stereodelayfx', 0.468, true)
