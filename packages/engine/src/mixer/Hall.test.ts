/*
 * Renders the same song with reverbs that may share rooms in the hall and with reverbs kept to
 * their tracks, and checks that both sound alike. An automation that holds the volume at unity
 * makes the second kind without changing the level. `difference` compares the two runs, which must
 * therefore have rendered the same stretch of the song. Further tests count orders and releases of
 * stock, to see when rooms are made and whether all are given back.
 */
import type { FlatAutomation, FlatInsert } from '@quavella/korvane_flat/FlatProject'
import { expect, test } from 'vitest'
import { Noise } from '../dsp/Noise.ts'
import { freshStock, type Stock } from '../dsp/Stock.ts'
import { audioRegion, channel, EngineRun, project, sampleRate, unity } from '../testing/EngineRun.ts'
import { atOnce, type Supplier } from '../workshop/Supplier.ts'

const noise = new Noise(3)
const sound = () => Float32Array.from({ length: sampleRate }, () => noise.next() / 4)
/**
 * One for each track a test may have; `tracksWith` picks them by position, with ids from 1.
 */
const recordings = [sound(), sound(), sound(), sound()]

/**
 * Ids need to differ only within one chain, which finds its inserts by them. The reverbs can all
 * have 1 because no track has two of them.
 */
const insert = (id: number, name: string, controls = {}): FlatInsert => ({ id, name, controls })
const hall = insert(1, 'roomfx', { type: 1, level: 0.4, mix: 0.7 })
const plate = insert(1, 'roomfx', { type: 5, level: 0.3, lowcut: 200 })
const network = insert(1, 'reverbprofx', { room: 0.5, mix: 0.6 })
const thinNetwork = insert(1, 'reverbprofx', { room: 0.5, mix: 0.4, lowcut: 700, highcut: 4000 })
const largeNetwork = insert(1, 'reverbprofx', { room: 0.8, mix: 0.3 })
const volume = insert(2, 'volumefx', { volume: -6 })
const limiter = insert(4, 'w1limiterfx')
const filter = insert(3, 'filterfx', { highpass: 500 })

/** A track whose level may move at any time keeps its rooms to itself. */
const still: FlatAutomation = {
  parameter: 'volume',
  points: Float64Array.of(0, unity.volume, 100, unity.volume),
}

/** Each track plays its recording from the first to the second beat. */
const tracksWith = (inserts: readonly (readonly FlatInsert[])[], keepsToItself: boolean) =>
  inserts.map((effects, i) => ({
    channel: channel({ ...unity, inserts: effects }),
    audioRegions: [audioRegion({ audio: i + 1, startBeat: 1 })],
    automations: keepsToItself ? [still] : [],
  }))

function open(
  inserts: readonly (readonly FlatInsert[])[],
  keepsToItself: boolean,
  effects: Supplier = atOnce,
) {
  const run = new EngineRun({ effects })
  recordings.forEach((recording, i) => void run.audio(i + 1, recording))
  run.open(tracksWith(inserts, keepsToItself))
  run.ask({ type: 'TransportPlay', runtime: 1 })
  return run
}

/** Decibels by which the difference of two sounds is softer than they are. */
function difference(a: readonly Float32Array[], b: readonly Float32Array[]): number {
  let power = 0
  let rest = 0
  a.forEach((samples, side) => {
    samples.forEach((sample, i) => {
      power += sample ** 2
      // Samples missing from `b` count as silence, so a run that is too short raises the
      // difference.
      rest += (sample - (b[side]?.[i] ?? 0)) ** 2
    })
  })
  // Two silent runs would otherwise be compared as 0 / 0.
  expect(power).toBeGreaterThan(0)
  // If the rest has a billionth of the power, this gives -90; equal sounds give minus infinity.
  return 10 * Math.log10(rest / power)
}

test.each([
  ['the same space', [[hall], [hall], [hall]]],
  ['spaces and networks', [[hall], [plate], [network]]],
  ['two networks, and other cuts', [[network], [largeNetwork], [thinNetwork], [largeNetwork]]],
  ['levels behind them', [[hall, volume], [network, volume], [network]]],
  ['others to wait for', [[hall], [network, volume], [limiter]]],
  ['filters behind them', [[hall, filter], [hall], [filter, hall]]],
])('tracks with %s sound as if each had its own', (_, inserts) => {
  const frames = 3 * sampleRate
  const alone = open(inserts, true).render(frames)
  const together = open(inserts, false).render(frames)
  expect(difference(alone, together)).toBeLessThan(-90)
})

// Each track orders its own reverb, and anything beyond that is a common room. Two different
// networks stay at 2 orders, two equal ones add a common one and make 3, and a single space
// already gets one, which makes 2.
test.each([
  ['a network that no other track has', [network, insert(1, 'reverbprofx')], 2],
  ['a network that two have', [network, network], 3],
  ['a space that no other track has', [hall], 2],
])('%s is made anew only where that spares work', (_, reverbs, made) => {
  let orders = 0
  const counting: Supplier = {
    order(effect, values, take) {
      orders++
      atOnce.order(effect, values, take)
    },
  }
  open(
    reverbs.map((reverb) => [reverb]),
    false,
    counting,
  ).render(sampleRate)
  expect(orders).toBe(made)
})

test('nobody hears when a room becomes one with others, or is alone again', () => {
  const waiting: ((stock: Stock) => void)[] = []
  const late: Supplier = { order: (_effect, _values, take) => void waiting.push(take) }
  const deliver = () => {
    for (const take of waiting.splice(0)) take(freshStock)
  }
  const inserts = [[hall], [plate], [plate, volume]]
  const alone = open(inserts, true)
  const together = open(inserts, false, late)
  deliver()
  // Brings both runs to the same place in the song; from here on `heard` moves them forward
  // together.
  for (const run of [alone, together]) run.render(24_000)
  const heard = () => difference(alone.render(12_000), together.render(12_000))
  for (let round = 0; round < 8; round++) {
    // Odd rounds send the tracks back to rooms of their own, even ones let them share again.
    const automations = round % 2 === 0 ? [] : [still]
    // Hides the function `difference` within the loop. `heard` was defined outside and still calls
    // the function.
    const difference = { tracks: inserts.map((_, i) => ({ id: i + 1, automations })) }
    together.ask({ type: 'ProjectChange', runtime: 1, difference })
    // Listens before the stock is delivered, so the sound must also hold while new rooms are on
    // order. What comes after the delivery is heard in the next round.
    expect(heard()).toBeLessThan(-70)
    deliver()
  }
})

/** Notes how much of what it gives comes back. */
function countStock() {
  const count = { made: 0, freed: 0 }
  const order: Supplier['order'] = (_effect, _values, take) => {
    count.made++
    // Hands over the stock within the call, so nothing is left on order when the counts are
    // compared.
    take({ ...freshStock, release: () => void count.freed++ })
  }
  return { count, supplier: { order } }
}

test('rooms give their memory back with the song', () => {
  const { count, supplier } = countStock()
  const run = open([[hall], [plate], [network], [network]], false, supplier)
  run.render(12_000)
  expect(count.freed).toBe(0)
  run.ask({ type: 'RuntimeDispose', runtime: 1 })
  run.render(12_000)
  // Four reverbs of the tracks, and three common ones: the hall, the plate and one for both
  // networks.
  expect(count).toEqual({ made: 7, freed: 7 })
})

test('a song that is closed leaves no rooms behind, and the next one has its own', () => {
  const { count, supplier } = countStock()
  const inserts = [[hall], [plate], [network], [network]]
  const run = open(inserts, false, supplier)
  const load = (tracks: ReturnType<typeof tracksWith>) =>
    run.ask({ type: 'ProjectLoad', runtime: 1, project: project(tracks) })
  run.render(sampleRate)
  run.ask({ type: 'TransportPause', runtime: 1 })
  load([])
  run.render(12_000)
  run.rest()
  // The counts must match before the next song is loaded, as that one places orders of its own.
  expect(count).toEqual({ made: 7, freed: 7 })

  // Only the project is sent again; the recordings are those that `open` gave to this run.
  load(tracksWith(inserts, false))
  run.ask({ type: 'TransportSeek', runtime: 1, position: 0 })
  const frames = 3 * sampleRate
  // Compared with a new run whose tracks keep their own rooms, so any sound left over from the
  // first song would count as difference.
  expect(difference(open(inserts, true).render(frames), run.play(frames))).toBeLessThan(-90)
})
