import type { DryWet } from '../dsp/DryWet.ts'
import type { Processor } from './controlledEffect.ts'
import { inSeries, type Part } from './inSeries.ts'

/** An effect that mixes what its parts make of the sound with the sound itself. The parts may not have a latency. */
export function withDry(blend: DryWet, parts: readonly Part[], tune?: () => void): Processor {
  const wet = inSeries(parts, tune)
  return {
    ...wet,
    process(left, right, frames) {
      blend.keep(left, right, frames)
      wet.process(left, right, frames)
      blend.blend(left, right, frames)
    },
    reset() {
      wet.reset()
      blend.reset()
    },
  }
}
