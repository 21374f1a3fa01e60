/*
 * Shows a row of items as a slider and tells the owner which one has been turned to the middle.
 * The cells are laid out first, and their measured width then feeds the scale, which translates
 * between items and offsets in pixels. The wheel works on that scale, for turning as for taps, so
 * a new width reaches all of them with the next render.
 */
import { type ComponentProps, type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { ScrollStrip } from '../scrolling/ScrollStrip.tsx'
import styles from './ScrollWheel.module.css'
import { itemScale } from './scales.ts'
import { useWheel } from './useWheel.ts'
import type { WheelOwner } from './Wheel.ts'

interface Props<Item> extends WheelOwner<Item>, Omit<ComponentProps<'div'>, 'defaultValue' | 'children'> {
  items: readonly Item[]
  value: Item
  /** What a double tap brings back. */
  defaultValue: Item
  /** In pixels. All are wider where the text of one needs it: some languages are long. */
  itemWidth: number
  /** Draws one item, as a rule as a `StandardScrollWheelItem`. */
  itemBuilder: (item: Item) => ReactNode
}

/**
 * Answers the expected width until the row has been measured, then an equal share of it for each
 * cell.
 */
function useCellWidth(cells: RefObject<HTMLDivElement | null>, count: number, expected: number): number {
  const [width, setWidth] = useState(expected)
  useLayoutEffect(() => {
    // A row 400 pixels wide with 5 items gives 80. The callback holds on to the count, so another
    // count needs a new observer.
    const sizes = new ResizeObserver(([entry]) => entry && setWidth(entry.contentRect.width / count))
    sizes.observe(cells.current as HTMLElement)
    return () => sizes.disconnect()
  }, [cells, count])
  return width
}

/** Chooses the item that the user turns to the middle. */
export function ItemScrollWheel<Item>({
  items,
  value,
  defaultValue,
  itemWidth,
  itemBuilder,
  onChanged,
  onChangeEnd,
  className = '',
  ...rest
}: Props<Item>) {
  const cells = useRef<HTMLDivElement>(null)
  const cellWidth = useCellWidth(cells, items.length, itemWidth)
  const scale = itemScale(items, cellWidth)
  const { wheel, slider } = useWheel(value, scale, { onChanged, onChangeEnd }, (item) => {
    // At 80 pixels a cell, an offset of 160 is index 2; rounding absorbs fractions from the
    // measured width.
    const index = Math.round(scale.offsetOf(item) / cellWidth)
    // The builder returns a node, not a string, so the text is read from the drawn cell, and is
    // empty while there is none.
    return [index, cells.current?.children[index]?.textContent ?? '']
  })

  return (
    <div
      {...rest}
      {...slider}
      role="slider"
      tabIndex={0}
      aria-valuenow={0}
      aria-valuemin={0}
      aria-valuemax={items.length - 1}
      className={`${styles.frame} ${className}`}
    >
      <ScrollStrip
        scroller={wheel.scroller}
        extent={scale.extent}
        onTapFromMiddle={(distance) => wheel.tap(scale.valueAt(wheel.scroller.offset + distance))}
        onDoubleTap={() => wheel.reset(defaultValue)}
        className={styles.items}
      >
        <div ref={cells} className={styles.cells} style={{ marginLeft: -cellWidth / 2 }}>
          {items.map((item, index) => (
            <div key={index} className={styles.cell} style={{ minWidth: itemWidth }}>
              {itemBuilder(item)}
            </div>
          ))}
        </div>
      </ScrollStrip>
    </div>
  )
}
