import { clamp } from '@quavella/qutils/numbers'
import { type Curve, easeInOutQuad, easeOut } from '../motion/curves.ts'
import { Scroller } from '../scrolling/Scroller.ts'

type Side = 'scrollTop' | 'scrollLeft'

const animations = {
  scrollTop: new WeakMap<Element, Scroller>(),
  scrollLeft: new WeakMap<Element, Scroller>(),
}

/** One for each side of an element, so that a new animation takes over from the last one; so does the user. */
function animationOf(element: Element, side: Side) {
  const known = animations[side].get(element)
  if (known) return known
  const scroller = new Scroller()
  scroller.onChange((offset) => {
    element[side] = offset
  })
  for (const event of ['pointerdown', 'wheel']) {
    element.addEventListener(event, () => scroller.hold(), { passive: true })
  }
  animations[side].set(element, scroller)
  return scroller
}

interface ScrollOptions {
  side?: Side
  animate?: boolean
  duration?: number
  curve?: Curve
}

/** Scrolls a native list, and is done when it has arrived or something else has taken over. */
export async function scrollTo(
  element: Element,
  offset: number,
  { side = 'scrollTop', animate = true, duration = 300, curve = easeInOutQuad }: ScrollOptions = {},
): Promise<void> {
  if (!animate) {
    element[side] = offset
    return
  }
  const scroller = animationOf(element, side)
  scroller.jumpTo(element[side])
  await scroller.animateTo(offset, duration, curve)
}

interface CenterOptions extends Pick<ScrollOptions, 'duration' | 'curve'> {
  /** An item with so many pixels between it and the edges of the list stays where it is. */
  margin?: number
}

/** Brings the item with that test id to the middle of a horizontal list. */
export function scrollToCenterByKey(
  list: Element | null,
  key: string,
  { duration = 300, curve = easeOut, margin = Number.POSITIVE_INFINITY }: CenterOptions = {},
): void {
  const item = list?.querySelector(`[data-testid="${CSS.escape(key)}"]`)
  if (!list || !item) return
  const { left, width } = item.getBoundingClientRect()
  const distance = left + width / 2 - list.getBoundingClientRect().left - list.clientWidth / 2
  if (Math.abs(distance) + width / 2 + margin <= list.clientWidth / 2) return
  const target = clamp(list.scrollLeft + distance, 0, list.scrollWidth - list.clientWidth)
  void scrollTo(list, target, { side: 'scrollLeft', duration, curve })
}
