/*
 * A finger's drag and a wheel's turn meet on one scroller here, and the finger must still move it
 * once the wheel's pause has run out.
 */
import { expect, test } from 'vitest'
import { fingers, middleOf } from '../../testing/fingers.ts'
import { connectScroller } from './connectScroller.ts'
import { Scroller } from './Scroller.ts'

/**
 * Longer than the 150 ms after which a silent wheel ends its drag.
 */
const wheelEnds = () => new Promise((resolve) => setTimeout(resolve, 200))

test.each([
  ['the wheel turned just before', true],
  ['the wheel turns during the drag', false],
])('a drag goes on although %s', async (_, isBefore) => {
  const element = document.body.appendChild(document.createElement('div'))
  element.style.height = '100px'
  const scroller = new Scroller()
  scroller.resize({ max: 1000, viewport: 300 })
  const disconnect = connectScroller(element, scroller)
  const [x, y] = middleOf(element)
  const turn = () => element.dispatchEvent(new WheelEvent('wheel', { deltaX: 100, cancelable: true }))

  if (isBefore) turn()
  await fingers([x, y])
  await fingers([x - 50, y])
  if (!isBefore) turn()
  await wheelEnds()
  const { offset } = scroller
  // Ten pixels to the left, inside the range from 0 to 1000, scroll by 10; a drag that had ended
  // would add 0.
  await fingers([x - 60, y])
  expect(scroller.offset - offset).toBeCloseTo(10)
  await fingers()
  disconnect()
  element.remove()
})
