/*
 * Checks the life of a slice through a log of events that its small services and controllers write
 * as they start, become ready and go. Each test builds its own slice with `recordingSlice`, whose
 * `start` argument lets a member be slow or fail.
 */
import { expect, test } from 'vitest'
import { type Service, Slice } from './Slice.ts'
import type { BaseStore } from './Store.ts'

/**
 * The members ignore the store they are given, so an empty object is enough.
 */
const store = {} as BaseStore

function recordingSlice(start: (name: string) => Promise<void> = async () => {}) {
  const events: string[] = []
  class Member implements Service {
    readonly name: string

    constructor(name: string) {
      this.name = name
    }

    async init() {
      events.push(`${this.name} starts`)
      await start(this.name)
      events.push(`${this.name} ready`)
    }

    async dispose() {
      events.push(`${this.name} gone`)
    }
  }
  class Player extends Member {}
  class Playing extends Slice {
    override readonly services = [new Member('loader'), new Member('clock')]
    override readonly controllers = [new Player('first'), new Player('second')]
  }
  return { events, slice: new Playing(), Player }
}

test('services start together, controllers after all services are ready', async () => {
  const { events, slice } = recordingSlice()
  await slice.init(store)
  await slice.dispose()
  // All members of a group log their start before the first of them is ready, because `forAll`
  // calls them all before it waits. At the end, too, services go before controllers.
  expect(events).toEqual([
    'loader starts',
    'clock starts',
    'loader ready',
    'clock ready',
    'first starts',
    'second starts',
    'first ready',
    'second ready',
    'loader gone',
    'clock gone',
    'first gone',
    'second gone',
  ])
})

test('a service that fails to start fails the slice, after the others have ended', async () => {
  const { events, slice } = recordingSlice(async (name) => {
    if (name === 'loader') throw new Error('no disk')
    await new Promise((resolve) => setTimeout(resolve, 5))
  })
  await expect(slice.init(store)).rejects.toThrow('no disk')
  // The clock ends about 5 ms after the loader has failed, yet it is logged as ready before `init`
  // rejects. No controller has started.
  expect(events).toEqual(['loader starts', 'clock starts', 'clock ready'])
})

test('a slice is initialised once and never after its end', async () => {
  const { slice } = recordingSlice()
  await slice.init(store)
  await expect(slice.init(store)).rejects.toThrow(/^Slice Playing is already initialized \d+$/)
  await slice.dispose()
  await expect(slice.init(store)).rejects.toThrow(/^Slice Playing has already been disposed \d+$/)
})

test('controllers are found by type, the first one first', () => {
  const { slice, Player } = recordingSlice()
  expect(slice.getController(Player)?.name).toBe('first')
  // A `Player` is no instance of its own subclass.
  expect(slice.getController(class Other extends Player {})).toBeUndefined()
})
