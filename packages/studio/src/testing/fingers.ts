import { afterEach } from 'vitest'
import { cdp } from 'vitest/browser'

export type Finger = readonly [x: number, y: number]

interface Protocol {
  send(method: string, parameters: object): Promise<unknown>
}

let down: { x: number; y: number; id: number }[] = []

async function touch(places: readonly (Finger | undefined)[], timestamp?: number): Promise<void> {
  // Tests run in a frame, while fingers touch the whole page.
  const { left = 0, top = 0 } = window.frameElement?.getBoundingClientRect() ?? {}
  const points = places.flatMap((place, id) => (place ? [{ x: place[0] + left, y: place[1] + top, id }] : []))
  const lifted = down.filter(({ id }) => !places[id])
  const type = lifted.length > 0 ? 'touchEnd' : points.length > down.length ? 'touchStart' : 'touchMove'
  down = points
  const touchPoints = lifted.length > 0 ? lifted : points
  await (cdp() as Protocol).send('Input.dispatchTouchEvent', { type, touchPoints, timestamp })
  // The page hears of movements with its next frame.
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
}

/** A test that fails leaves no finger behind for the next one. */
afterEach(() => (down.length > 0 ? touch([]) : undefined))

/** Real fingers for tests in the browser: each call says where all of them are now. One that is left out lifts. */
export const fingers = (...places: readonly (Finger | undefined)[]): Promise<void> => touch(places)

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
