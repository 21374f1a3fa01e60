import { expect, test } from 'vitest'
import type { Effect } from '../effects/Effect.ts'
import { largestStep, sampleRate, sine } from '../testing/EngineRun.ts'
import { Insert } from './Insert.ts'

const insertOf = (effect: Partial<Effect>) => {
  const whole: Effect = { latency: 0, setParam() {}, process() {}, reset() {}, renew() {}, ...effect }
  const insert = new Insert({ id: 1, name: 'test', controls: {} }, sampleRate, false)
  insert.complete(whole)
  const render = (input: Float32Array) => {
    const left = input.slice()
    const right = input.slice()
    for (let at = 0; at < left.length; at += 128)
      insert.process(
        left.subarray(at, at + 128),
        right.subarray(at, at + 128),
        Math.min(128, left.length - at),
      )
    expect(right).toEqual(left)
    return left
  }
  return { insert, render }
}

test('an effect that breaks is reset and silent for the block', () => {
  let broken = true
  const { render } = insertOf({
    process: (left, right) => {
      if (broken) {
        left[5] = Number.NaN
        right[5] = Number.POSITIVE_INFINITY
      }
    },
    reset: () => {
      broken = false
    },
  })
  const output = render(new Float32Array(256).fill(0.5))
  expect([output[0], output[127], output[128], output[255]]).toEqual([0, 0, 0.5, 0.5])
})

test('the switch fades, keeps the time and spares the work', () => {
  let blocks = 0
  const held = new Float32Array(128)
  const { insert, render } = insertOf({
    latency: 128,
    process: (left, right) => {
      blocks++
      for (let i = 0; i < left.length; i++) {
        const late = held[i] as number
        held[i] = left[i] as number
        left[i] = -late
        right[i] = -late
      }
    },
    reset: () => void held.fill(0),
  })
  const tone = sine(100, 19200)
  const sounds = [render(tone)]
  insert.setControls({ on: 0 })
  sounds.push(render(tone))
  expect(blocks).toBe(150 + 4)
  const off = sounds[1] as Float32Array
  expect(off.subarray(6400)).toEqual(tone.subarray(6400 - 128, -128))
  insert.setControls({ on: 1 })
  sounds.push(render(tone))
  expect(largestStep(Float32Array.of(...sounds.flatMap((sound) => [...sound])))).toBeLessThan(0.02)
})
