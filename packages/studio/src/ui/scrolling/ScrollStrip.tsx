import { type ComponentProps, useEffectEvent, useLayoutEffect, useRef } from 'react'
import type { Point } from '../gestures/Gestures.ts'
import { connectScroller } from './connectScroller.ts'
import type { Scroller } from './Scroller.ts'
import styles from './ScrollStrip.module.css'

interface Props extends ComponentProps<'div'> {
  scroller: Scroller
  /** How far the content scrolls in pixels, where that is not what it is wider than the strip. */
  extent?: number | undefined
  /** A tap at so many pixels right of the strip's middle. */
  onTapFromMiddle?: ((distance: number) => void) | undefined
  onDoubleTap?: (() => void) | undefined
}

/** A horizontal strip that its own scroller moves, so that code can follow, lead and snap it. */
export function ScrollStrip({
  scroller,
  extent,
  onTapFromMiddle,
  onDoubleTap,
  className = '',
  children,
  ...rest
}: Props) {
  const strip = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)

  const tap = useEffectEvent(({ x }: Point) => {
    const { left = 0, width = 0 } = strip.current?.getBoundingClientRect() ?? {}
    onTapFromMiddle?.(x - left - width / 2)
  })
  const doubleTap = useEffectEvent(() => onDoubleTap?.())
  // Before the first layout: a new touch action makes everything in the strip compute its styles.
  useLayoutEffect(
    () =>
      connectScroller(strip.current as HTMLElement, scroller, {
        takesEveryWheel: true,
        onTap: tap,
        onDoubleTap: doubleTap,
      }),
    [scroller],
  )

  useLayoutEffect(() => {
    const [view, inner] = [strip.current as HTMLElement, content.current as HTMLElement]
    const place = () => {
      inner.style.transform = `translateX(${-scroller.offset}px)`
    }
    // It calls back before the first frame too, when the layout is done and costs nothing to read.
    const sizes = new ResizeObserver(() => {
      const viewport = view.clientWidth
      scroller.resize({ max: extent ?? Math.max(inner.offsetWidth - viewport, 0), viewport })
    })
    sizes.observe(view)
    sizes.observe(inner)
    if (extent !== undefined) scroller.max = extent
    place()
    const stopFollowing = scroller.onChange(place)
    return () => {
      stopFollowing()
      sizes.disconnect()
    }
  }, [scroller, extent])

  return (
    <div {...rest} data-base-ui-swipe-ignore="x" ref={strip} className={`${styles.strip} ${className}`}>
      <div ref={content} className={styles.content}>
        {children}
      </div>
    </div>
  )
}
