/*
 * Tests how a supplier and a workshop work together, all in one thread. The shared supplier has
 * its errands answered on the spot by the shared workshop, while other tests collect errands or
 * drive `runWorkshop` through a plain object as its port. Much of the work is put off to
 * microtasks or timers, so the tests let these run before they look.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { freshStock, type Stock } from '../dsp/Stock.ts'
import { effectTypes } from '../effects/effectTypes.ts'
import { EffectRun } from '../testing/EffectRun.ts'
import { sampleRate, sine } from '../testing/EngineRun.ts'
import { type EffectParts, type Errand, WorkshopSupplier } from './Supplier.ts'
import { runWorkshop, Workshop } from './Workshop.ts'

/**
 * A workshop sends each table only once, so the supplier that builds effects from its parts must
 * be the one that received the earlier tables.
 */
const workshop = new Workshop(sampleRate)
const supplier = new WorkshopSupplier()
const madeThere = [vi.spyOn(freshStock, 'memory'), vi.spyOn(freshStock, 'table')]
supplier.connect(({ orders }) => {
  const parts = orders.map((order) => structuredClone(workshop.prepare(order)))
  // Preparing calls `freshStock.table` itself. Clearing the spies here leaves only calls made
  // later, when an effect is built from its parts and lacks one.
  for (const made of madeThere) made.mockClear()
  for (const part of parts) supplier.receive(part)
})

test.each([...effectTypes.keys()])('%s finds all that takes long in its parts', async (name) => {
  const type = { type: 1 }
  const prepared = new EffectRun(name, type, supplier)
  await expect.poll(() => prepared.effect).toBeDefined()
  for (const made of madeThere) expect(made).not.toHaveBeenCalled()
  const sound = sine(300, 9600)
  expect(prepared.hear(sound)).toEqual(new EffectRun(name, type).hear(sound))
})

test('what a change of presets orders and gives back goes to the workshop in one message', async () => {
  const errands: Errand[] = []
  const stocks: Stock[] = []
  const supplier = new WorkshopSupplier()
  supplier.connect((errand) => void errands.push(errand))
  const order = (name: string) => supplier.order(name, {}, (stock) => void stocks.push(stock))
  for (const name of ['slapbackfx', 'roomfx', 'volumefx']) order(name)
  // The first order queues a single microtask for sending, and the other two join its errand
  // before it runs.
  await Promise.resolve()
  const parts = errands[0]?.orders.map((order) => workshop.prepare(order)) ?? []
  for (const part of parts) supplier.receive(part)
  await Promise.resolve()
  // This order queues the second errand, and the memory released next still joins it.
  order('delayfx')
  for (const stock of stocks) stock.release?.()
  await Promise.resolve()
  expect(errands).toHaveLength(2)
  expect(errands[1]?.orders).toHaveLength(1)
  // Stock without memory gives nothing back on release, so empty pieces are left out.
  expect(errands[1]?.spare).toEqual(parts.map(({ memory }) => memory).filter(({ length }) => length > 0))
})

test('a reverb that nobody hears any more leaves its network to the next one, and only then', async () => {
  const stocks: Stock[] = []
  const order = async () => {
    supplier.order('reverbprofx', {}, (stock) => void stocks.push(stock))
    await expect.poll(() => stocks).toHaveLength(1)
    return stocks.pop() as Stock
  }
  // All three orders come before the first `network` call, because preparing a reverb may itself
  // take a network and give it back.
  const [first, second, third] = [await order(), await order(), await order()]
  const place = first.network(sampleRate)
  expect(second.network(sampleRate)).not.toBe(place)
  first.release?.()
  expect(third.network(sampleRate)).toBe(place)
})

test('effects that are ordered together come one at a time, each with a block of its own', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const come: number[] = []
  const port: Parameters<typeof runWorkshop>[1] = {
    onmessage: null,
    postMessage: ({ order }: EffectParts) => void come.push(order),
  }
  runWorkshop(sampleRate, port)
  const ask = (...orders: number[]) =>
    port.onmessage?.({
      data: { orders: orders.map((order) => ({ order, effect: 'volumefx', values: {} })), spare: [] },
    })
  ask(1, 2)
  ask(3)
  // Answers fall at 3, 6 and 9 ms, and the checks at 2, 5 and 8 ms, just before each. The second
  // `ask` finds orders waiting and sets no timer of its own.
  for (const before of [[], [1], [1, 2]]) {
    vi.advanceTimersByTime(2)
    expect(come).toEqual(before)
    vi.advanceTimersByTime(1)
  }
  // Nothing waits by now, so this order starts a new pause and is answered 3 ms later.
  ask(4)
  expect(come).toEqual([1, 2, 3])
  vi.advanceTimersByTime(3)
  expect(come).toEqual([1, 2, 3, 4])
})
