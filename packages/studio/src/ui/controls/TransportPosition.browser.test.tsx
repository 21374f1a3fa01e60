/*
 * Feeds positions by hand into the readout of a long song and measures that its layout holds.
 */
import { Subject } from 'rxjs'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { TransportPosition } from './TransportPosition.tsx'

test('a long song has room for its position, which never moves the rest', async () => {
  const positions = new Subject<number>()
  // 3754 seconds are 62 * 60 + 34, so the total has five characters while the position starts with
  // four.
  const screen = await render(<TransportPosition positions={positions} duration={3754} />)
  const [position, duration] = screen.container.querySelectorAll('span > span')
  const placeOfDuration = () => duration?.getBoundingClientRect().left
  expect(screen.container).toHaveTextContent('0:00/62:34')
  const place = placeOfDuration()
  // Cut to 3600, which reads 60:00.
  positions.next(3600.9)
  await expect.element(screen.getByText('60:00')).toBeVisible()
  expect(placeOfDuration()).toBe(place)
  // Equal widths mean that the text does not overflow its box.
  expect(position?.scrollWidth).toBe(position?.clientWidth)
})
