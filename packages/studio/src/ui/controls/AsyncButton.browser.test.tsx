/*
 * Presses an `AsyncButton` under a fake clock and checks when it is busy, how often its handler
 * runs and where its errors go. Each test renders through `renderButton` and moves time with
 * `advance`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { AsyncButton } from './AsyncButton.tsx'

// Fakes nothing but `setTimeout`, because `advance` waits for a real animation frame.
beforeEach(() => vi.useFakeTimers({ toFake: ['setTimeout'] }))
afterEach(() => vi.useRealTimers())

const after = (milliseconds: number) => new Promise<void>((resolve) => setTimeout(resolve, milliseconds))

/**
 * The frame after the timers gives React time to bring the new state to the page before a test
 * reads it.
 */
async function advance(milliseconds: number) {
  await vi.advanceTimersByTimeAsync(milliseconds)
  await new Promise(requestAnimationFrame)
}

async function renderButton(onPress: () => unknown, minimumDuration?: number) {
  const screen = await render(
    <AsyncButton onPress={onPress} minimumDuration={minimumDuration}>
      Save
    </AsyncButton>,
  )
  const button = screen.getByRole('button').element() as HTMLButtonElement
  // Busy is read from `aria-disabled`: the element itself is not disabled, so its clicks still
  // arrive and the handler's guard is what gets tested.
  return { press: () => button.click(), isBusy: () => button.ariaDisabled === 'true' }
}

test.each([
  ['a quick handler: its minimum duration', 50, 1000],
  ['a slow handler: until that is done', 3000, 3000],
])('%s', async (_, handlerTime, busyTime) => {
  const save = vi.fn(() => after(handlerTime))
  const { press, isBusy } = await renderButton(save)
  press()
  // Comes in the same task as the first press, before React can have rendered a busy button.
  press()
  // Looks 10 milliseconds before the expected end and, after the next step, 10 after it: at 990
  // and 1010 for the quick handler.
  await advance(busyTime - 10)
  press()
  expect([isBusy(), save.mock.calls.length]).toEqual([true, 1])
  await advance(20)
  expect(isBusy()).toBe(false)
  press()
  await advance(10)
  expect(save).toHaveBeenCalledTimes(2)
})

test.each([
  [
    'at once',
    () => {
      throw new Error('No room')
    },
  ],
  [
    'later',
    async () => {
      await after(50)
      throw new Error('No room')
    },
  ],
])('a handler that fails %s frees the button in time, and its error is an uncaught one', async (_, save) => {
  // `preventDefault` keeps the browser from reporting an error that is expected here.
  const uncaught = vi.fn((event: PromiseRejectionEvent) => event.preventDefault())
  window.addEventListener('unhandledrejection', uncaught, { once: true })
  const { press, isBusy } = await renderButton(save)
  press()
  await advance(990)
  // Even the handler that throws at once has its error held back until the minimum duration is
  // over.
  expect([isBusy(), uncaught.mock.calls.length]).toEqual([true, 0])
  await advance(20)
  vi.useRealTimers()
  // The browser tells of an unhandled rejection in a later task, so this has to wait for it.
  await expect.poll(() => uncaught).toHaveBeenCalledOnce()
  expect(isBusy()).toBe(false)
  expect(uncaught.mock.calls[0]?.[0].reason.message).toBe('No room')
})

test('without a minimum duration every press runs', async () => {
  // Takes 500 milliseconds, so the second press comes while the first one still runs.
  const tap = vi.fn(() => after(500))
  const { press } = await renderButton(tap, 0)
  press()
  press()
  expect(tap).toHaveBeenCalledTimes(2)
})
