/*
 * Sends made-up touch events to a scrolling list in PullToRefresh and reads how far the list has
 * moved down. The tests cover a full pull, gestures that must not refresh, and a second finger
 * that breaks off a pull.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { PullToRefresh } from './PullToRefresh.tsx'

async function renderList() {
  // Stays open until a test resolves it, so the state during a refresh can be looked at for as
  // long as needed.
  const refresh = Promise.withResolvers<void>()
  const onRefresh = vi.fn(() => refresh.promise)
  const screen = await render(
    <div style={{ height: 100 }}>
      <PullToRefresh onRefresh={onRefresh}>
        <div data-testid="list" style={{ overflow: 'auto' }}>
          <div style={{ height: 500 }} />
        </div>
      </PullToRefresh>
    </div>,
  )
  const list = screen.getByTestId('list').element()
  // Takes the vertical place of each finger on the screen, whose index becomes its identifier. No
  // places means that the last finger has left.
  const touch = (type: string, ...places: readonly number[]) => {
    const touches = places.map(
      (clientY, identifier) => new Touch({ identifier, target: list, clientX: 0, clientY }),
    )
    // The answer is false when a listener has prevented the default action.
    return list.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }))
  }
  // The vertical translation, in pixels, of the element around the list.
  const shift = () => new DOMMatrix(getComputedStyle(list.parentElement as Element).transform).f
  return { list, touch, shift, onRefresh, refresh }
}

test('a long pull refreshes, and the list stays down until that is done', async () => {
  const { touch, shift, onRefresh, refresh } = await renderList()
  touch('touchstart', 10)
  // A pull of 37.5 pixels moves the list by 32, so it follows more slowly than the finger. False
  // shows that the browser's own scrolling was prevented.
  expect(touch('touchmove', 47.5)).toBe(false)
  expect(shift()).toBe(32)
  touch('touchmove', 90)
  touch('touchend')
  // A second full pull during the refresh, which must not start another.
  touch('touchstart', 10)
  touch('touchmove', 90)
  touch('touchend')
  await expect.poll(() => shift()).toBe(64)
  expect(onRefresh).toHaveBeenCalledOnce()
  refresh.resolve()
  await expect.poll(() => shift()).toBe(0)
})

test.each([
  ['a short pull', 0, 50, 'touchend'],
  ['a pull that the system takes over', 0, 90, 'touchcancel'],
  ['a list that stands further down', 40, 90, 'touchend'],
  ['a push up', 0, -90, 'touchend'],
])('%s refreshes nothing', async (_, scrollTop, distance, end) => {
  const { list, touch, shift, onRefresh } = await renderList()
  // Only a list at its beginning can be pulled; at 40 the same distance is ordinary scrolling.
  list.scrollTop = scrollTop
  touch('touchstart', 100)
  touch('touchmove', 100 + distance)
  touch(end)
  await expect.poll(() => shift()).toBe(0)
  expect(onRefresh).not.toHaveBeenCalled()
})

test('a second finger ends a pull, and the list goes back', async () => {
  const { touch, shift, onRefresh } = await renderList()
  touch('touchstart', 10)
  touch('touchmove', 90)
  // The first finger has already pulled 80 pixels, enough to refresh, when the second comes down.
  touch('touchstart', 90, 20)
  touch('touchmove', 95, 20)
  touch('touchend', 20)
  touch('touchend')
  await expect.poll(() => shift()).toBe(0)
  expect(onRefresh).not.toHaveBeenCalled()
})
