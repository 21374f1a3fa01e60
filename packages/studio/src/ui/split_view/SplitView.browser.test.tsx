/*
 * One animation value from 0 to 1 drives the split. The tests set it directly or drag the header,
 * then read layout, hit testing and status from the page. The frame is 538 pixels high and the top
 * keeps 138 of them at value 1, so the panel travels 400. Reads right after `set` hold only if the
 * view follows at once, without waiting for a render.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { middleOf, swipe } from '../../testing/fingers.ts'
import { AnimationValue } from '../motion/AnimationValue.ts'
import { SplitView } from './SplitView.tsx'
import { SplitViewBottomScaffold } from './SplitViewBottomScaffold.tsx'
import { topHeightOf } from './splitHeights.ts'

// Half way is the middle of both ends: (800 + 138) / 2 = 469.
test.each([
  [0, 800],
  [0.5, 469],
  [1, 138],
])('at %f the top is %i high', (value, height) => expect(topHeightOf(800, value)).toBe(height))

async function setUp(value: number) {
  const animation = new AnimationValue({ value })
  let renders = 0
  // Its own `auto` would take taps even inside an ancestor with `pointer-events: none`, so keeping
  // taps from the body needs more than that.
  const Body = () => (
    <p data-testid="body" style={{ pointerEvents: 'auto' }}>
      {++renders}
    </p>
  )
  const screen = await render(
    <div style={{ position: 'fixed', inset: 0, height: 538, width: 300 }}>
      <SplitView
        controller={animation}
        top={
          <div data-testid="top" style={{ height: '100%', paddingTop: 100, boxSizing: 'border-box' }}>
            <p>Song</p>
          </div>
        }
        bottom={
          <SplitViewBottomScaffold
            editor="loops"
            editorController={{ resizeAnimationController: animation, isTop: () => true }}
            header="Loops"
            body={<Body />}
          />
        }
      />
    </div>,
  )
  // How high it is, it learns with its first frame.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  const header = screen.getByText('Loops').element()
  const top = screen.getByTestId('top').element()
  const body = screen.getByTestId('body').element()
  return { animation, header, top, body, countRenders: () => renders }
}

test('the panel slides without a render, and the top half is laid out at rest only', async () => {
  const { animation, header, top, countRenders } = await setUp(0)
  expect([top.clientHeight, getComputedStyle(header).visibility]).toEqual([538, 'hidden'])
  animation.set(0.5)
  expect([top.clientHeight, header.getBoundingClientRect().top]).toEqual([538, 338])
  animation.set(1)
  // At rest the top is laid out 12 pixels higher than the 138 above the panel, so it reaches under
  // the panel's edge.
  expect([top.clientHeight, header.getBoundingClientRect().top]).toEqual([150, 138])
  animation.set(0.9)
  expect(top.clientHeight).toBe(538)
  expect(countRenders()).toBe(1)
})

test('a panel on its way takes no taps but those on its header', async () => {
  const { animation, header, body } = await setUp(1)
  const isUnder = (element: Element) => element.contains(document.elementFromPoint(...middleOf(element)))
  // Ends at 1 again, since the body has to take taps once more after a move.
  for (const value of [1, 0.9, 1]) {
    animation.set(value)
    expect([isUnder(header), isUnder(body)]).toEqual([true, value === 1])
  }
})

test('whoever asks to see a part of the top leaves both halves in their places', async () => {
  const { top } = await setUp(0)
  const place = top.getBoundingClientRect().top
  // `scrollIntoView` also scrolls ancestors with hidden overflow, which would shift the halves.
  top.scrollIntoView({ block: 'end' })
  top.firstElementChild?.scrollIntoView({ block: 'start' })
  expect(top.getBoundingClientRect().top).toBe(place)
})

// Of 400 pixels, 150 is less than half and returns, 250 is more and dismisses. With a rest of 0,
// 100 downwards is enough.
test.each([
  ['slowly, less than half way', [50, 100, 150], 300, 'completed'],
  ['slowly, more than half way', [100, 200, 250], 300, 'dismissed'],
  ['fast', [20, 60, 100], 0, 'dismissed'],
  ['up', [-30, -60, -90], 0, 'completed'],
])('a header that is dragged %s', async (_, distances, rest, status) => {
  const { animation, header } = await setUp(1)
  const [x, y] = middleOf(header)
  await swipe(
    [0, ...distances].map((distance) => [x, y + distance]),
    rest,
  )
  await expect.poll(() => animation.status).toBe(status)
  expect(animation.value).toBe(status === 'completed' ? 1 : 0)
})
