import { type ComponentProps, type CSSProperties, useEffect, useImperativeHandle, useRef } from 'react'
import styles from './ScrollIndicator.module.css'

interface Props extends ComponentProps<'div'> {
  axis: 'vertical' | 'horizontal'
  /** Where the fades start from: the colour behind the list. */
  color?: string
  /** In pixels; never more than half of the view. */
  fadeLength: number
}

/** A list that scrolls, with a fade at each edge beyond which there is more. `ref` is the scrolling element. */
export function ScrollIndicator({
  axis,
  color = 'var(--background-base)',
  fadeLength,
  className = '',
  children,
  ref,
  ...rest
}: Props) {
  const frame = useRef<HTMLDivElement>(null)
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  useImperativeHandle(ref, () => scroller.current as HTMLDivElement)

  function showFades() {
    if (!frame.current || !scroller.current) return
    const { scrollTop, scrollHeight, clientHeight, scrollLeft, scrollWidth, clientWidth } = scroller.current
    const [offset, max] =
      axis === 'vertical' ? [scrollTop, scrollHeight - clientHeight] : [scrollLeft, scrollWidth - clientWidth]
    frame.current.toggleAttribute('data-more-before', offset > 0)
    // Offsets have fractions, sizes are whole pixels.
    frame.current.toggleAttribute('data-more-after', offset < max - 1)
  }

  useEffect(() => {
    const observer = new ResizeObserver(showFades)
    for (const { current } of [scroller, content]) if (current) observer.observe(current)
    return () => observer.disconnect()
  }, [axis])

  const fade = { '--color': color, '--length': `${fadeLength}px` } as CSSProperties
  return (
    <div ref={frame} className={`${styles.frame} ${className}`} data-axis={axis} style={fade}>
      <div {...rest} ref={scroller} className={styles.scroller} onScroll={showFades}>
        <div ref={content} className={styles.content}>
          {children}
        </div>
      </div>
    </div>
  )
}
