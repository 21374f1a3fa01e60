import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import styles from './HorizontalZoomListener.module.css'
import { Pinch } from './Pinch.ts'
import { takeDrags } from './takeDrags.ts'

interface Props {
  /** The present zoom value, such as the seconds in view. */
  zoom: number
  onZoom: (zoom: number) => void
  children: ReactNode
}

/** How much one unit of a trackpad pinch zooms: browsers report it as a wheel with the control key down. */
const wheelZoom = 0.01

/** Pinches to zoom. While two or more fingers are down, nothing below it gets their movements. */
export function HorizontalZoomListener({ zoom, onZoom, children }: Props) {
  const frame = useRef<HTMLDivElement>(null)
  const zoomNow = useEffectEvent(() => zoom)
  const report = useEffectEvent(onZoom)
  useEffect(
    () =>
      connectPinch(
        frame.current as HTMLDivElement,
        () => zoomNow(),
        (value) => report(value),
      ),
    [],
  )
  return (
    <div ref={frame} className={styles.frame}>
      {children}
    </div>
  )
}

/** Answers how to stop. */
function connectPinch(
  element: HTMLElement,
  zoomNow: () => number,
  onZoom: (zoom: number) => void,
): () => void {
  const pinch = new Pinch()
  const targets = new Map<number, EventTarget>()
  const connection = new AbortController()
  // Before the content sees them, and wherever the finger goes.
  const options = { capture: true, signal: connection.signal }
  const mark = () => {
    element.dataset.testid = `HorizontalZoomListener_${pinch.isMultiTouch}`
  }

  const endGesturesBelow = () => {
    for (const [pointerId, target] of targets) {
      target.dispatchEvent(new PointerEvent('pointercancel', { pointerId, bubbles: true }))
    }
    targets.clear()
  }
  const down = (event: PointerEvent) => {
    pinch.down(event.pointerId, { x: event.clientX, y: event.clientY }, zoomNow())
    mark()
    if (!pinch.isMultiTouch) {
      if (event.target) targets.set(event.pointerId, event.target)
      return
    }
    event.stopPropagation()
    endGesturesBelow()
  }
  const move = (event: PointerEvent) => {
    const zoom = pinch.move(event.pointerId, { x: event.clientX, y: event.clientY })
    if (zoom !== undefined) onZoom(zoom)
  }
  const leave = (event: PointerEvent) => {
    if (!event.isTrusted) return
    pinch.up(event.pointerId, zoomNow())
    targets.delete(event.pointerId)
    mark()
  }
  const touch = (event: TouchEvent) => {
    if (pinch.isMultiTouch) event.stopPropagation()
  }
  const turn = (event: WheelEvent) => {
    if (!event.ctrlKey) return
    event.preventDefault()
    onZoom(zoomNow() * Math.exp(event.deltaY * wheelZoom))
  }

  element.addEventListener('pointerdown', down, options)
  window.addEventListener('pointermove', move, options)
  window.addEventListener('pointerup', leave, options)
  window.addEventListener('pointercancel', leave, options)
  element.addEventListener('touchstart', touch, options)
  takeDrags(element, () => pinch.isMultiTouch, connection.signal)
  element.addEventListener('wheel', turn, { ...options, passive: false })
  mark()
  return () => connection.abort()
}
