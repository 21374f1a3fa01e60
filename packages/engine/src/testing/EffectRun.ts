import type { Effect } from '../effects/Effect.ts'
import { effectTypes } from '../effects/effectTypes.ts'
import { atOnce, type Supplier } from '../workshop/Supplier.ts'
import { sampleRate } from './EngineRun.ts'

/** An effect under test, as a channel would run it. */
export class EffectRun {
  effect!: Effect
  /** Two beats a second. */
  readonly clock = { sampleRate, beatsPerSecond: 2, beat: 0, playing: true }

  constructor(name: string, controls: Readonly<Record<string, number>> = {}, supplier: Supplier = atOnce) {
    const type = effectTypes.get(name)
    if (!type) throw new Error(`No effect ${name}`)
    supplier.order(name, controls, (stock) => {
      this.effect = type.create(this.clock, stock, controls)
    })
  }

  set(controls: Readonly<Record<string, number>>): void {
    for (const [name, value] of Object.entries(controls)) this.effect.setParam(name, value)
  }

  /** What becomes of the sound. Without a right channel both are the same. */
  hear(left: Float32Array, right = left): readonly [left: Float32Array, right: Float32Array] {
    const output = [left.slice(), right.slice()] as const
    for (let at = 0; at < left.length; at += 128) {
      const end = Math.min(left.length, at + 128)
      this.effect.process(output[0].subarray(at, end), output[1].subarray(at, end), end - at)
      this.clock.beat += ((end - at) / sampleRate) * this.clock.beatsPerSecond
    }
    return output
  }
}
