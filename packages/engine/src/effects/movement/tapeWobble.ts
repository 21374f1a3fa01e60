import { MovingDelay } from '../../dsp/delays/MovingDelay.ts'
import { Swing } from '../../dsp/Swing.ts'
import { controlledEffect } from '../controlledEffect.ts'

/** A delay that changes fast is heard as a slide. */
const slow = 0.4
/** Seconds of delay for either swing alone, and for both. */
const shortest = 0.0001
const longest = 0.14

/** The depths are shares by which the tape runs faster or slower than it should. */
export const tapeWobble = controlledEffect(
  'tapefx',
  {
    wowrate: [0.25, 2, 0.5, slow],
    wowdepth: [0, 0.1, 0.0126, slow],
    flutterrate: [1, 20, 8.1, slow],
    flutterdepth: [0, 0.01, 0.00426, slow],
  },
  ({ wowrate, wowdepth, flutterrate, flutterdepth }, { sampleRate }, stock) => {
    const wow = new Swing(sampleRate)
    const flutter = new Swing(sampleRate, 0.3)
    const leftTape = new MovingDelay(stock, longest * sampleRate)
    const rightTape = new MovingDelay(stock, longest * sampleRate)
    const delays = new Float32Array(128)
    const swingAt = (swing: Swing, rate: number, depth: number) => {
      swing.rate = rate
      // The slower a swing, the longer the way it takes to reach the same speed.
      swing.depth = (depth * sampleRate) / (2 * Math.PI * rate)
      swing.centre = swing.depth + shortest * sampleRate
    }
    return {
      tune() {
        swingAt(wow, wowrate.value, wowdepth.value)
        swingAt(flutter, flutterrate.value, flutterdepth.value)
      },
      process(left, right, frames) {
        wow.fill(delays, frames)
        flutter.addTo(delays, frames)
        leftTape.process(left, delays, frames)
        rightTape.process(right, delays, frames)
      },
      reset() {
        for (const part of [wow, flutter, leftTape, rightTape]) part.reset()
      },
    }
  },
)
