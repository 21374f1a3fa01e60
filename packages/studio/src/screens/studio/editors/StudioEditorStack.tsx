import { type ReactNode, type RefObject, useLayoutEffect } from 'react'
import type { AnimationValue } from '../../../ui/motion/AnimationValue.ts'
import styles from './StudioEditorStack.module.css'

interface Panel {
  readonly key: string
  readonly name: string
  readonly screen: ReactNode
}

interface Props {
  /** Holds the panels, the top one last. */
  frame: RefObject<HTMLDivElement | null>
  /** The top one first. */
  panels: readonly Panel[]
  /** Moves the top one. */
  animation: AnimationValue
}

/** How much of each panel shows above the one that lies on it, in pixels. */
const edge = 12

/** Where a panel stands, counted from the lowest one, while the top one is on its way: nothing has to be measured. */
function placeOf(index: number, count: number, value: number): string {
  const isAlone = count === 1
  const isTop = index === count - 1
  const scale = Math.max(0, 1 - (count - 1) * 0.05) + index * 0.05 + (1 - value) * 0.05
  const gap = isAlone ? edge : isTop ? 0 : (1 - value) * edge
  const slide = isTop && !isAlone ? 1 - value : 0
  return `translateY(calc(${edge * index + gap}px + ${100 * slide}%)) scale(${scale})`
}

/** The open editors, each on the one that it was opened from. */
export function StudioEditorStack({ frame, panels, animation }: Props) {
  useLayoutEffect(() => {
    const place = () => {
      const elements = [...(frame.current?.children ?? [])] as HTMLElement[]
      for (const [index, { style }] of elements.entries())
        style.transform = placeOf(index, elements.length, animation.value)
    }
    place()
    return animation.onTick(place)
  })
  return (
    <div ref={frame} className={styles.stack}>
      {panels.toReversed().map(({ key, name, screen }, index) => (
        <section
          key={key}
          className={styles.panel}
          style={{ bottom: edge * (panels.length === 1 ? 1 : index) }}
          aria-label={name}
          tabIndex={-1}
          inert={index < panels.length - 1}
        >
          {screen}
        </section>
      ))}
    </div>
  )
}
