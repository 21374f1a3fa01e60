import { clamp } from '@quavella/qutils/numbers'
import { type RefObject, useLayoutEffect } from 'react'
import type { AnimationValue } from '../../ui/motion/AnimationValue.ts'

/** By how many pixels the strip shrinks while the page below it scrolls. */
export const stripTravel = 97

const reachOf = ({ scrollWidth, clientWidth }: HTMLElement) => Math.max(1, scrollWidth - clientWidth)

/** Tells the styles how far the strip is open, and how much of a new entry there is. */
export function useCollapsingStrip(
  page: RefObject<HTMLElement | null>,
  strip: RefObject<HTMLElement | null>,
  growth: AnimationValue,
): void {
  useLayoutEffect(() => {
    const element = page.current as HTMLElement
    let shown = -1
    const collapse = () => {
      const expansion = clamp(1 - element.scrollTop / stripTravel, 0, 1)
      if (expansion === shown) return
      shown = expansion
      const list = strip.current
      const place = list ? list.scrollLeft / reachOf(list) : 0
      element.style.setProperty('--expansion', String(expansion))
      // All entries have another width now, and the same ones stay in view.
      if (list) list.scrollLeft = place * reachOf(list)
    }
    const grow = () => {
      const list = strip.current
      const isAtEnd = list && list.scrollLeft > list.scrollWidth - list.clientWidth - 1
      element.style.setProperty('--growth', String(growth.value))
      // A new entry pushes on what comes after it.
      if (isAtEnd) list.scrollLeft = list.scrollWidth
    }
    collapse()
    grow()
    element.addEventListener('scroll', collapse, { passive: true })
    const stop = growth.onTick(grow)
    return () => {
      element.removeEventListener('scroll', collapse)
      stop()
    }
  }, [page, strip, growth])
}
