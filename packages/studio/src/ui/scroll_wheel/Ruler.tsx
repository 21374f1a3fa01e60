import { roundHalfAway } from '@quavella/qutils/numbers'
import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import type { Scroller } from '../scrolling/Scroller.ts'
import { textScale } from '../themes/textScale.ts'
import styles from './ScrollWheel.module.css'
import { ticksPerLabel, tickWidth } from './scales.ts'

interface Props {
  min: number
  max: number
  step: number
  labelOf: (value: number) => string
  scroller: Scroller
}

const labelWidth = ticksPerLabel * tickWidth
/** On a shorter ruler the labels would lie over each other; the wheel's bubble says enough. */
const minLabelledTicks = 5
/** About as wide as a letter of a label or of the wheel's bubble, in pixels. */
const letterWidth = 7 * textScale
/** Large labels need the room of their neighbours. */
const labelsPerText = Math.max(1, Math.round(textScale))

/** One tick for each step, with a label on every tenth and on the last. Only labels in view are in the page. */
export function Ruler({ min, max, step, labelOf, scroller }: Props) {
  const shelf = useRef<HTMLDivElement>(null)
  const labels = useRef(new Map<number, HTMLSpanElement>())
  const shown = useRef('')
  const width = useRef(0)
  const steps = (max - min) / step
  const ticks = roundHalfAway(steps)
  const lastLabel = Math.max(1, roundHalfAway(steps / ticksPerLabel))

  const placeOf = (index: number) => (index === lastLabel ? ticks * tickWidth : index * labelWidth)
  const write = (index: number) => {
    const isLast = index === lastLabel
    const text = labelOf(isLast ? max : min + index * ticksPerLabel * step)
    const label = labels.current.get(index) ?? document.createElement('span')
    labels.current.set(index, label)
    if (label.textContent !== text) label.textContent = text
    label.style.left = `${placeOf(index)}px`
    if (!label.parentElement) shelf.current?.append(label)
  }
  const fill = useEffectEvent((isNew: boolean) => {
    const reach = width.current / 2 + labelWidth
    const first = Math.max(0, Math.floor((scroller.offset - reach) / labelWidth))
    const end = ticks < minLabelledTicks ? -1 : lastLabel
    const last = Math.min(end, Math.ceil((scroller.offset + reach) / labelWidth))
    if (!isNew && shown.current === `${first} ${last}`) return
    shown.current = `${first} ${last}`
    for (const [index, label] of labels.current) {
      if (index >= first && index <= last) continue
      label.remove()
      labels.current.delete(index)
    }
    for (let index = first; index <= last; index++) write(index)
  })
  /** Labels leave as a whole where the bubble, about as wide as they are, would lie over them. */
  const makeRoom = useEffectEvent(() => {
    for (const [index, label] of labels.current) {
      const room = ((label.textContent?.length ?? 0) + 1) * letterWidth
      const isCovered = Math.abs(placeOf(index) - scroller.offset) < room
      label.toggleAttribute('data-covered', isCovered || index % labelsPerText > 0)
    }
  })

  useLayoutEffect(() => {
    fill(true)
    makeRoom()
  })
  useLayoutEffect(() => {
    const follow = () => {
      fill(false)
      makeRoom()
    }
    const stopFollowing = scroller.onChange(follow)
    const size = new ResizeObserver(([entry]) => {
      width.current = entry?.contentRect.width ?? 0
      follow()
    })
    size.observe(shelf.current?.parentElement as HTMLElement)
    return () => {
      stopFollowing()
      size.disconnect()
    }
  }, [scroller])

  return (
    <>
      <span className={styles.ticks} style={{ width: ticks * tickWidth }} />
      <span
        className={styles.tallTicks}
        style={{ width: Math.min(lastLabel * labelWidth, ticks * tickWidth) }}
      />
      <span className={styles.lastTick} style={{ marginLeft: ticks * tickWidth }} />
      <div ref={shelf} className={styles.labels} />
    </>
  )
}
