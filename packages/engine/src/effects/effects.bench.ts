/*
 * Measures how fast effects process sound, first for a mixer full of equalizers and compressors
 * and then for the registered effects one by one. The runs are built before the timing starts, so
 * their construction is not counted, and they keep their state from one iteration to the next.
 */
import { test } from 'vitest'
import { Noise } from '../dsp/Noise.ts'
import { EffectRun } from '../testing/EffectRun.ts'
import { sampleRate } from '../testing/EngineRun.ts'
import { effectTypes } from './effectTypes.ts'

const blocks = Math.round(sampleRate / 128)
const noise = new Noise(1)
const sound = Float32Array.from({ length: 128 }, (_, i) => 0.3 * Math.sin(i / 9) + 0.05 * noise.next())
const left = new Float32Array(128)
const right = new Float32Array(128)

/** A second of stereo sound, so that the operations per second are the ratio to real time. */
const second = (runs: readonly EffectRun[]) => () => {
  for (let block = 0; block < blocks; block++)
    for (const { effect } of runs) {
      // Effects write their output into the buffers they are given, so without a refill the next
      // one would process the previous one's result.
      left.set(sound)
      right.set(sound)
      effect.process(left, right, 128)
    }
}

/** Flat equalizers cost nothing. */
const fourBands = { band2: 3, band4: -4, band7: 2, band9: 4 }
/**
 * Called anew for each benchmark, so that `both` shares no filter state with the others.
 */
const equalizers = () => Array.from({ length: 32 }, () => new EffectRun('equalizerfx', fourBands))
const compressors = () => Array.from({ length: 32 }, () => new EffectRun('dynamicscompressor'))

test('a mixer of 32 equalizers with four bands and 32 compressors', async ({ bench }) => {
  await bench.compare(
    bench('equalizers', second(equalizers())),
    bench('compressors', second(compressors())),
    bench('both', second([...equalizers(), ...compressors()])),
    { time: 1000 },
  )
})

test('each effect', { timeout: 120_000 }, async ({ bench }) => {
  const each = [...effectTypes.keys()].map((name) =>
    bench(name, second([new EffectRun(name, name === 'equalizerfx' ? fourBands : {})])),
  )
  await bench.compare(...(each as [(typeof each)[0], (typeof each)[0]]), { time: 200 })
})
