/*
 * Feeds a single chain steady levels, clicks and noise, and checks that effects come, change and
 * go without steps, gaps or shifts in time. Orders for stock pile up in `ordered` until a test
 * delivers them, so each test decides when an effect becomes ready. A changeover moves on only
 * while `hear` sends sound through the chain, which is why the tests pass stretches of sound
 * between their steps.
 */
import type { FlatInsert } from '@quavella/korvane_flat/FlatProject'
import { beforeEach, expect, test } from 'vitest'
import { Noise } from '../dsp/Noise.ts'
import { freshStock, type Stock } from '../dsp/Stock.ts'
import { impulses, largestStep, peaksOf, sampleRate } from '../testing/EngineRun.ts'
import { Chain } from './Chain.ts'

/** Stock that has been ordered and not yet come. */
let ordered: ((stock: Stock) => void)[]
let chain: Chain

beforeEach(() => {
  ordered = []
  const clock = { sampleRate, beatsPerSecond: 2, beat: 0, playing: true }
  // With neither `lend` nor `keep`, no made effect is passed on: each new insert places an order,
  // and what the chain dismisses is released.
  chain = new Chain(clock, { order: (_effect, _values, take) => void ordered.push(take) })
})

const deliver = () => {
  for (const take of ordered.splice(0)) take(freshStock)
}
/**
 * Counts on through all tests, so no two calls of `volume` share an id and the chain takes each
 * for a new effect.
 */
let ids = 0
const volume = (decibels: number): FlatInsert => ({
  id: ++ids,
  name: 'volumefx',
  controls: { on: 1, volume: decibels },
})
const limiter = (id: number): FlatInsert => ({ id, name: 'w1limiterfx', controls: { on: 1, gain: 0 } })

/**
 * Works on copies, so a test can send the same sound twice. Blocks have at most 128 frames because
 * that is all the chain's own buffers hold; the last one may be shorter.
 */
const hear = (sound: Float32Array): Float32Array => {
  const left = sound.slice()
  const right = sound.slice()
  for (let at = 0; at < left.length; at += 128)
    chain.process(left.subarray(at, at + 128), right.subarray(at, at + 128), Math.min(128, left.length - at))
  return left
}
const steady = (seconds: number) => new Float32Array(seconds * sampleRate).fill(0.1)
const range = (samples: Float32Array) =>
  [Math.min(...samples), Math.max(...samples)].map((x) => +x.toFixed(4))

test('effects sound on until all that replace them are ready, and no level is heard in between', () => {
  chain.change([volume(12), volume(-6)])
  deliver()
  // Longer than a changeover, which takes one block per link, 0.03 s to settle and 0.02 s of
  // crossfade.
  hear(steady(0.2))
  const level = hear(steady(0.1))[0] as number
  expect(level).toBeCloseTo(0.1 * 10 ** (6 / 20), 4)

  // Both rows add up to 6 dB, 12 - 6 and -12 + 12 + 6, so a row that is only partly exchanged
  // would show as another level.
  chain.change([volume(-12), volume(12), volume(6)])
  const [first, ...others] = ordered
  first?.(freshStock)
  expect(range(hear(steady(0.2)))).toEqual(range(Float32Array.of(level)))
  // Leaves out the order already served, so that `deliver` does not complete it twice.
  ordered = others
  deliver()
  expect(range(hear(steady(0.2)))).toEqual(range(Float32Array.of(level)))
})

test('of presets that follow each other quickly only the last one is heard', () => {
  for (const decibels of [18, -18, 12, 6]) {
    chain.change([volume(decibels)])
    hear(steady(0.01))
  }
  // All four orders come now, but only the last insert is still awaited; the others are dismissed
  // on arrival.
  deliver()
  const heard = hear(steady(0.2))
  expect(heard.at(-1)).toBeCloseTo(0.1 * 10 ** (6 / 20), 4)
  // 18 dB would reach about 0.79 and 12 dB about 0.4, both above the final 0.2.
  expect(Math.max(...heard)).toBe(heard.at(-1))
})

test('what is set while an effect is being made holds when it comes', () => {
  const effect = volume(0)
  chain.change([effect])
  chain.setControl(effect.id, 'volume', -12)
  deliver()
  expect(hear(steady(0.2)).at(-1)).toBeCloseTo(0.1 * 10 ** (-12 / 20), 4)
  chain.restoreControl(effect.id, 'volume')
  expect(hear(steady(0.2)).at(-1)).toBeCloseTo(0.1, 4)
})

test('sound keeps its time while an effect that takes some comes and goes', () => {
  const clicks = (count: number) => impulses(count * 480, ...Array.from({ length: count }, (_, i) => i * 480))
  chain.alignTo(200)
  chain.settle()
  const times = new Set<number>()
  for (const inserts of [[], [limiter(1)], [], [limiter(2), volume(0)], [volume(0)]]) {
    chain.change(inserts)
    deliver()
    // The new row starts with the old delay, which fits the old effects. This has to come before
    // any sound, so that the row which takes over already adds up to 200 frames.
    chain.alignTo(200)
    // A click sent at i * 480 comes out at i * 480 + 200, so the remainder is 200 for each of
    // them.
    for (const place of peaksOf(hear(clicks(20)), 0.05)) times.add(place % 480)
  }
  expect([...times]).toEqual([200])
})

test('an echo sets in softly, whether it is new or switched on', () => {
  const echo = { id: 1, name: 'slapbackfx', controls: { on: 1, mix: 1 } }
  hear(steady(0.1))
  for (const inserts of [[echo], [{ ...echo, controls: { on: 0, mix: 1 } }], [echo]]) {
    chain.change(inserts)
    deliver()
    // The input is constant, so any step comes from the echo; the limit is a hundredth of the
    // level.
    expect(largestStep(hear(steady(0.4)))).toBeLessThan(0.001)
  }
})

test('another choice of a space takes over without a gap', () => {
  const room = (type: number): FlatInsert => ({
    id: 1,
    name: 'roomfx',
    controls: { type, mix: 1, level: 0.5 },
  })
  const power = (samples: Float32Array) =>
    samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length
  const noise = new Noise(5)
  const sound = Float32Array.from({ length: sampleRate }, () => noise.next())
  chain.change([room(0)])
  deliver()
  hear(sound)
  const before = power(hear(sound))
  for (const choose of [() => chain.change([room(2)]), () => chain.setControl(1, 'type', 5)]) {
    choose()
    expect(ordered).toHaveLength(1)
    deliver()
    const heard = hear(sound)
    // Short windows, because a gap would vanish in the mean of a whole second.
    for (let at = 0; at < sampleRate; at += 960)
      expect(power(heard.subarray(at, at + 960)) / before).toBeGreaterThan(0.1)
  }
})

test('an effect frees its memory as soon as nobody will hear it again', () => {
  const released: string[] = []
  const change = (name: string) => {
    chain.change([volume(0)])
    for (const take of ordered.splice(0)) take({ ...freshStock, release: () => void released.push(name) })
  }
  change('first')
  hear(steady(0.2))
  change('second')
  // Too short for the new effect to settle, so the first one still sounds and must keep its
  // memory.
  hear(steady(0.01))
  expect(released).toEqual([])
  hear(steady(0.2))
  expect(released).toEqual(['first'])
  chain.change([volume(1)])
  chain.change([volume(2)])
  for (const [i, take] of ordered.splice(0).entries())
    take({ ...freshStock, release: () => void released.push(`order ${i}`) })
  // The insert of the first order was replaced before its stock came, so it is freed on arrival.
  // The other waits to take over.
  expect(released).toEqual(['first', 'order 0'])
  chain.change([volume(2), volume(3)])
  chain.release()
  for (const take of ordered.splice(0)) take({ ...freshStock, release: () => void released.push('late') })
  // `release` frees the effect that sounds and the one about to follow; the two still on order are
  // freed when they come.
  expect(released.slice(2).sort()).toEqual(['late', 'late', 'order 1', 'second'])
})
