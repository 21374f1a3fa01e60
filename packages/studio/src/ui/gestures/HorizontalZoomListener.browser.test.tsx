/*
 * Drives fingers over a real layout to check how the zoom listener and the scrolling strip inside
 * it share them. One finger scrolls, a second one turns the same touch into a zoom, and once all
 * have lifted a new finger scrolls on from the offset that was kept. The steps build on each
 * other: the zoom value that one leaves is where the next begins.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { fingers, middleOf } from '../../testing/fingers.ts'
import { Scroller } from '../scrolling/Scroller.ts'
import { ScrollStrip } from '../scrolling/ScrollStrip.tsx'
import { HorizontalZoomListener } from './HorizontalZoomListener.tsx'

test('a second finger ends the scrolling and zooms, until one lifts', async () => {
  const scroller = new Scroller()
  function Timeline() {
    const [seconds, setSeconds] = useState(8)
    return (
      <>
        <output>{seconds.toFixed(1)}</output>
        <div style={{ width: 400, height: 100 }}>
          <HorizontalZoomListener zoom={seconds} onZoom={setSeconds}>
            <ScrollStrip scroller={scroller} style={{ height: '100%' }}>
              <div data-testid="content" style={{ width: 2000 }} />
            </ScrollStrip>
          </HorizontalZoomListener>
        </div>
      </>
    )
  }
  const screen = await render(<Timeline />)
  const zoom = screen.getByRole('status')
  // The listener writes its state into this test id, so the pattern matches only the part that
  // stays.
  const listener = screen.getByTestId(/HorizontalZoomListener/)
  const [x, y] = middleOf(listener.element())

  await fingers([x, y])
  await fingers([x - 20, y])
  await fingers([x - 50, y])
  expect(scroller.offset).toBeGreaterThan(20)
  expect(scroller.isScrolling).toBe(true)

  await fingers([x - 50, y], [x + 50, y])
  const { offset } = scroller
  expect(scroller.isScrolling).toBe(false)
  await expect.element(listener).toHaveAttribute('data-testid', 'HorizontalZoomListener_true')
  // The pinch began at 8 with fingers 50 px from their middle. At 100 px that gives 8 * 50 / 100 =
  // 4, and at 25 px 16, still counted from the beginning and not from 4.
  await fingers([x - 100, y], [x + 100, y])
  await expect.element(zoom).toHaveTextContent('4.0')
  await fingers([x - 25, y], [x + 25, y])
  await expect.element(zoom).toHaveTextContent('16.0')
  await fingers()
  expect(scroller.offset).toBe(offset)
  await expect.element(listener).toHaveAttribute('data-testid', 'HorizontalZoomListener_false')

  await fingers([x, y])
  await fingers([x - 20, y])
  await fingers([x - 50, y])
  await fingers()
  expect(scroller.offset).toBeGreaterThan(offset)

  const pinch = new WheelEvent('wheel', { deltaY: 10, ctrlKey: true, bubbles: true, cancelable: true })
  screen.getByTestId('content').element().dispatchEvent(pinch)
  // The wheel goes on from 16: 16 * exp(10 * 0.01) is about 17.68.
  await expect.element(zoom).toHaveTextContent('17.7')
  expect(pinch.defaultPrevented).toBe(true)
})
