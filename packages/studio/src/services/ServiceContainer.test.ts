/*
 * Tests ServiceContainer with small numbers for services. The helper wraps each factory so that it
 * notes its name when it runs, which makes the order and number of builds visible. The cases cover
 * shared builds, another try after a failure, circles, wrong registrations and the end of a
 * container.
 */
import { expect, test } from 'vitest'
import { type Factories, ServiceContainer } from './ServiceContainer.ts'

interface Numbers {
  One: number
  Two: number
  Three: number
}

function fill(factories: Partial<Factories<Numbers, Numbers>>) {
  const built: string[] = []
  const noting = Object.entries(factories).map(([name, factory]) => [
    name,
    (get: never) => {
      // Noted before the factory runs, so failed attempts count too, and a service stands before
      // those it asks for.
      built.push(name)
      return factory(get)
    },
  ])
  const container = new ServiceContainer<Numbers>().register(Object.fromEntries(noting))
  // A spread copies own properties only, so get must be a field of the instance and work when
  // called without it.
  return { ...container, container, built }
}

test('a service is built once, when somebody asks for it', async () => {
  const { get, built } = fill({
    One: () => 1,
    Two: async (get) => (await get('One')) + (await get('One')),
    Three: async (get) => (await get('One')) + (await get('Two')),
  })
  // Two asks for One twice and is itself asked for twice, yet each is built once: 1 + 1 = 2. Three
  // is registered but nobody asks for it, so it is missing from the list below.
  expect(await Promise.all([get('Two'), get('Two'), get('One')])).toEqual([2, 2, 1])
  expect(built).toEqual(['Two', 'One'])
})

test('a service that could not be built is tried again, and with it those that need it', async () => {
  let isDown = true
  const { get, built } = fill({
    One() {
      if (isDown) throw new Error('Down')
      return 1
    },
    Two: (get) => get('One'),
  })
  await expect(get('Two')).rejects.toThrow('Down')
  isDown = false
  expect(await Promise.all([get('Two'), get('One')])).toEqual([1, 1])
  // The first round fails in One and takes Two with it. Neither failure is kept, so the second
  // round builds both again, which makes four entries.
  expect(built).toEqual(['Two', 'One', 'Two', 'One'])
})

test('services that need each other say so instead of waiting for ever', async () => {
  const { get } = fill({
    One: (get) => get('Two'),
    Two: (get) => get('Three'),
    Three: (get) => get('One'),
  })
  // Both requests enter the circle at once from different places, so neither may end up waiting
  // for the other.
  const failures = await Promise.allSettled([get('One'), get('Three')])
  for (const { status } of failures) expect(status).toBe('rejected')
  await expect(get('One')).rejects.toThrow('Services need each other: One → Two → Three → One')
})

test('what nobody makes is named, and nothing is made in two ways', async () => {
  const { container, get } = fill({ Two: () => 2, One: () => 1 })
  // The message lists One before Two although Two was registered first.
  await expect(get('Three')).rejects.toThrow('Nothing makes Three. Registered are One, Two.')
  expect(() => container.register({ One: () => 3 })).toThrow('One is registered twice')
})

test('a container that nobody needs any more ends what it has made, and makes nothing else', async () => {
  const ended: string[] = []
  const thing = (name: string) => ({ dispose: () => ended.push(name) })
  const late = Promise.withResolvers<ReturnType<typeof thing>>()
  const container = new ServiceContainer<Record<'Early' | 'Late' | 'Broken' | 'Plain' | 'Never', unknown>>()
  const { get } = container.register({
    Early: () => thing('early'),
    Late: () => late.promise,
    Broken: () => Promise.reject(new Error('Down')),
    Plain: () => 1,
    Never: () => thing('never'),
  })
  await Promise.allSettled([get('Early'), get('Broken'), get('Plain')])
  // Still being built when the container is disposed of: the request resolves all the same, but
  // its result is ended on arrival.
  const isLate = get('Late')
  container.dispose()
  late.resolve(thing('late'))
  await isLate
  await expect(get('Never')).rejects.toThrow('Nobody needs Never any more')
  // Broken has no result and Plain nothing to dispose of, so neither shows up or disturbs the
  // others.
  expect(ended).toEqual(['early', 'late'])
})
