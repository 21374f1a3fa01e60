/*
 * Delays each side once by up to 0.16 s and blends the result with the dry sound.
 */
import { DryWet } from '../../dsp/DryWet.ts'
import { Echo } from '../../dsp/delays/Echo.ts'
import { copy } from '../../dsp/sound.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'

const longest = 0.16

/** One single echo, close behind the sound. */
export const slapback = controlledEffect(
  'slapbackfx',
  { mix: [0, 1, 0.5], delay: [0.008, longest, 0.1144] },
  ({ mix, delay }, { sampleRate }, stock) => {
    const sides = [new Echo(stock, sampleRate, longest), new Echo(stock, sampleRate, longest)] as const
    // Both sides share this buffer; that works because one side is written before the next is
    // copied in.
    const input = new Float32Array(128)
    const blend = new DryWet()
    const repeat = (echo: Echo, samples: Float32Array, frames: number) => {
      // `read` puts the echo in place of the samples, so the input must be saved first.
      copy(samples, input, frames)
      echo.delay = delay.goal * sampleRate
      echo.read(samples, frames)
      // Only the input is written, not the echo, so nothing comes back twice.
      echo.write(input, frames)
    }
    const echoes = {
      process(left: Float32Array, right: Float32Array, frames: number) {
        repeat(sides[0], left, frames)
        repeat(sides[1], right, frames)
      },
      reset() {
        for (const side of sides) side.reset()
      },
    }
    return withDry(blend, [echoes], () => blend.setBalance(mix.value))
  },
)
