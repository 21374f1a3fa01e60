/*
 * Checks the fades of ScrollIndicator and the scroll helpers against real layout. Sizes are fixed
 * in the markup, so every expected offset can be worked out from them. Positions and opacities are
 * polled where they may take time to settle.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { ScrollIndicator } from './ScrollIndicator.tsx'
import { scrollTo, scrollToCenterByKey } from './scroll_utils.ts'

/**
 * The grid of 60 pixels limits the view; the height given is that of the content.
 */
const List = ({ height }: { height: number }) => (
  <div style={{ display: 'grid', height: 60 }}>
    <ScrollIndicator axis="vertical" fadeLength={40} data-testid="list">
      <div style={{ height }} />
    </ScrollIndicator>
  </div>
)

test('fades show where there is more, also when the content grows', async () => {
  const screen = await render(<List height={50} />)
  const scroller = screen.getByTestId('list').element()
  // The fades are pseudo-elements of the frame around the scroller, so their opacity is read from
  // there.
  const frame = scroller.parentElement as HTMLElement
  const fades = () => ['::before', '::after'].map((edge) => getComputedStyle(frame, edge).opacity)
  const expectFades = (...opacities: string[]) => expect.poll(() => fades()).toEqual(opacities)

  await expectFades('0', '0')
  await screen.rerender(<List height={300} />)
  await expectFades('0', '1')
  // The fade asks for 40 but gets half of the view of 60.
  expect(getComputedStyle(frame, '::after').height).toBe('30px')
  scroller.scrollTop = 100
  await expectFades('1', '1')
  // The end of the list: 300 of content less 60 of view.
  await scrollTo(scroller, 240)
  expect(scroller.scrollTop).toBe(240)
  await expectFades('1', '0')
})

test('an item comes to the middle of its row, within the range', async () => {
  const screen = await render(
    <div style={{ width: 200 }}>
      <ScrollIndicator axis="horizontal" fadeLength={50} data-testid="row">
        <div style={{ display: 'flex' }}>
          {['a', 'b', 'c', 'd', 'e'].map((key) => (
            <div key={key} data-testid={key} style={{ width: 100, height: 20 }} />
          ))}
        </div>
      </ScrollIndicator>
    </div>,
  )
  const row = screen.getByTestId('row').element()
  // The view is 200 wide. The middle of "c" is at 250, less 100 makes 150. For "e" it would be
  // 350, but the range ends at 300; for "a" it would be -50, so 0. An unknown key leaves the row
  // where it is.
  for (const [key, offset] of [
    ['c', 150],
    ['e', 300],
    ['unknown', 300],
    ['a', 0],
  ] as const) {
    scrollToCenterByKey(row, key)
    await expect.poll(() => row.scrollLeft).toBe(offset)
  }
  // With a margin of 0, an item in full view causes no scrolling: from 0, "b" at 100 to 200 is
  // visible. Once "c" has moved the row to 150, "b" is cut off and gets centred at 50.
  for (const [key, offset] of [
    ['b', 0],
    ['c', 150],
    ['b', 50],
  ] as const) {
    scrollToCenterByKey(row, key, { margin: 0 })
    await expect.poll(() => row.scrollLeft).toBe(offset)
  }
})

test('a list that scrolls both ways takes an animation for each', async () => {
  const screen = await render(
    <div data-testid="map" style={{ width: 100, height: 100, overflow: 'auto', scrollbarWidth: 'none' }}>
      <div style={{ width: 500, height: 500 }} />
    </div>,
  )
  const map = screen.getByTestId('map').element()
  // Both run at the same time, so neither may stop the other on the same element.
  await Promise.all([scrollTo(map, 100), scrollTo(map, 200, { side: 'scrollLeft' })])
  expect([map.scrollTop, map.scrollLeft]).toEqual([100, 200])
})
