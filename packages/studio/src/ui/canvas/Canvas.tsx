import { Listeners } from '@quavella/qutils/Listeners'
import { type ComponentProps, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import styles from './Canvas.module.css'
import { connectPainter, type Painter } from './connectPainter.ts'

interface Props extends Omit<ComponentProps<'canvas'>, 'ref' | 'width' | 'height' | 'children'> {
  /** Another function paints anew; one that stays the same does so only after `changes`. */
  paint: Painter
  /** Their `call` says that the painter would paint something else now. */
  changes?: Listeners
}

/** Fills its frame with what a painter paints. React takes no part in its frames. */
export function Canvas({ paint, changes, className = '', ...rest }: Props) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [repaints] = useState(() => new Listeners())
  const latestPaint = useEffectEvent(paint)
  useLayoutEffect(
    () => connectPainter(canvas.current as HTMLCanvasElement, latestPaint, repaints),
    [repaints],
  )
  useLayoutEffect(() => repaints.call(), [repaints, paint])
  useLayoutEffect(() => changes?.add(() => repaints.call()), [repaints, changes])
  return <canvas {...rest} ref={canvas} className={`${styles.canvas} ${className}`} />
}
