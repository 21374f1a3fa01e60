import { cdp } from 'vitest/browser'

type Finger = readonly [x: number, y: number]

interface Protocol {
  send(method: string, parameters: object): Promise<unknown>
}

let down = 0

async function touch(places: readonly Finger[], timestamp?: number): Promise<void> {
  // Tests run in a frame, while fingers touch the whole page.
  const { left = 0, top = 0 } = window.frameElement?.getBoundingClientRect() ?? {}
  const touchPoints = places.map(([x, y], id) => ({ x: x + left, y: y + top, id }))
  const type = places.length === 0 ? 'touchEnd' : places.length > down ? 'touchStart' : 'touchMove'
  down = places.length
  await (cdp() as Protocol).send('Input.dispatchTouchEvent', { type, touchPoints, timestamp })
  // The page hears of movements with its next frame.
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
}

/** Real fingers for tests in the browser: each call says where all of them are now, none lifts them. */
export const fingers = (...places: readonly Finger[]): Promise<void> => touch(places)

/** A finger that takes 16 ms from place to place, however busy the machine is, and rests before it leaves. */
export async function swipe(places: readonly Finger[], rest = 0): Promise<void> {
  const start = Date.now()
  for (const [index, place] of places.entries()) await touch([place], (start + 16 * index) / 1000)
  await touch([], (start + 16 * places.length + rest) / 1000)
}

/** Where an element's middle is. */
export function middleOf(element: Element): Finger {
  const { left, top, width, height } = element.getBoundingClientRect()
  return [left + width / 2, top + height / 2]
}
