/*
 * Tests ServiceContainer with services that are plain numbers, so that sums show what a factory
 * was given. fill wraps each factory to note its name in built before running it, which makes
 * built the order in which building began, not ended.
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
      built.push(name)
      return factory(get)
    },
  ])
  const container = new ServiceContainer<Numbers>().register(Object.fromEntries(noting))
  // Spreading copies own properties only, so get has to be one, and it has to work when called
  // without its container.
  return { ...container, container, built }
}

test('a service is built once, when somebody asks for it', async () => {
  const { get, built } = fill({
    One: () => 1,
    Two: async (get) => (await get('One')) + (await get('One')),
    Three: async (get) => (await get('One')) + (await get('Two')),
  })
  expect(await Promise.all([get('Two'), get('Two'), get('One')])).toEqual([2, 2, 1])
  // Two comes first because it was begun before it asked for One. One is asked for three times and
  // built once, and Three, which nobody wants, not at all.
  expect(built).toEqual(['Two', 'One'])
})

test('a service that could not be built stays so, and with it those that need it', async () => {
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
  // The first failure is kept: the factory would succeed by now, but it is not run again, as built
  // shows.
  await expect(get('One')).rejects.toThrow('Down')
  expect(built).toEqual(['Two', 'One'])
})

test('services that need each other say so instead of waiting for ever', async () => {
  const { get } = fill({
    One: (get) => get('Two'),
    Two: (get) => get('Three'),
    Three: (get) => get('One'),
  })
  const failures = await Promise.allSettled([get('One'), get('Three')])
  for (const { status } of failures) expect(status).toBe('rejected')
  // The message names the whole ring and begins at Three, though One is asked for here.
  await expect(get('One')).rejects.toThrow('Services need each other: Three → One → Two → Three')
})

test('what nobody makes is named, and nothing is made in two ways', async () => {
  const { container, get } = fill({ Two: () => 2, One: () => 1 })
  await expect(get('Three')).rejects.toThrow('Nothing makes Three. Registered are One, Two.')
  expect(() => container.register({ One: () => 3 })).toThrow('One is registered twice')
})
