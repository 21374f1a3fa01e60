/*
 * Measures a text against the box around it and scales it down to the width of that box. One
 * observer watches both, so a new text fits itself as well as a new width does.
 */
import { useLayoutEffect, useRef } from 'react'
import styles from './FittedText.module.css'

interface Props {
  className?: string | undefined
  children: string
}

/** One line of text that shrinks where it would not fit. */
export function FittedText({ className = '', children }: Props) {
  const box = useRef<HTMLSpanElement>(null)
  const text = useRef<HTMLSpanElement>(null)

  useLayoutEffect(() => {
    const fit = () => {
      if (!box.current || !text.current) return
      // `offsetWidth` ignores transforms, so an earlier scale does not distort the measure: 200
      // pixels of text in a box of 150 give 0.75. Text that fits stays at 1 and is never enlarged.
      const scale = Math.min(1, box.current.clientWidth / text.current.offsetWidth)
      text.current.style.transform = scale < 1 ? `scale(${scale})` : ''
    }
    // An observer also reports when it starts to observe, which makes the first fit.
    const observer = new ResizeObserver(fit)
    for (const element of [box.current, text.current]) if (element) observer.observe(element)
    return () => observer.disconnect()
  }, [])

  return (
    <span ref={box} className={`${styles.box} ${className}`}>
      <span ref={text}>{children}</span>
    </span>
  )
}
