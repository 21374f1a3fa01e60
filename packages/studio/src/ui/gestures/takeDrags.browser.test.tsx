/*
 * Repeats a quick drag and a tap on a button outside the dragged element, for each axis.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { fingers, middleOf, swipe } from '../../testing/fingers.ts'
import type { DragAxis } from './Gestures.ts'
import { useGestures } from './useGestures.ts'

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

function Draggable({ axis }: { axis: DragAxis }) {
  return <div ref={useGestures({ onDrag: () => {} }, axis)} data-testid="draggable" style={{ height: 200 }} />
}

test.each([
  ['both', 30, 10],
  ['x', 30, 0],
  ['y', 0, 30],
] as const)('a tap right after a quick drag along %s presses', async (axis, stepX, stepY) => {
  const press = vi.fn()
  const screen = await render(
    <>
      <Draggable axis={axis} />
      <button type="button" onClick={press}>
        Play
      </button>
    </>,
  )
  const [x, y] = middleOf(screen.getByTestId('draggable').element())
  const button = middleOf(screen.getByText('Play').element())
  for (const times of [1, 2]) {
    // Five points centred on the element: for `both` they run from 60 left and 20 above the middle
    // to 60 right and 20 below.
    await swipe([-2, -1, 0, 1, 2].map((step) => [x + step * stepX, y + step * stepY]))
    await pause(200)
    await fingers(button)
    await fingers()
    // The mock is not reset between rounds, so the count must reach 1, then 2; a swallowed tap
    // leaves it short.
    await expect.poll(() => press.mock.calls.length, { timeout: 1000 }).toBe(times)
  }
})
