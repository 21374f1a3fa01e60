/*
 * Draws a row of equally wide items in a strip that scrolls, and ties it to a wheel which reports
 * the chosen item to its owner. The scale translates between items and scroll offsets in pixels. A
 * tap is turned into an offset, then into an item for the wheel; a double tap sends the wheel back
 * to the default item.
 */
import { type ComponentProps, type ReactNode, useRef } from 'react'
import { ScrollStrip } from '../scrolling/ScrollStrip.tsx'
import styles from './ScrollWheel.module.css'
import { itemScale } from './scales.ts'
import { useWheel } from './useWheel.ts'
import type { WheelOwner } from './Wheel.ts'

/**
 * The div's own `defaultValue` and `children` are left out because the default here is an item and
 * the cells come from `itemBuilder`. Other props of a div are passed on to the frame.
 */
interface Props<Item> extends WheelOwner<Item>, Omit<ComponentProps<'div'>, 'defaultValue' | 'children'> {
  items: readonly Item[]
  value: Item
  /** What a double tap brings back. */
  defaultValue: Item
  /** In pixels. */
  itemWidth: number
  /** Draws one item, as a rule as a `StandardScrollWheelItem`. */
  itemBuilder: (item: Item) => ReactNode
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
  const scale = itemScale(items, itemWidth)
  const cells = useRef<HTMLDivElement>(null)
  const { wheel, slider } = useWheel(value, scale, { onChanged, onChangeEnd }, (item) => {
    const index = Math.round(scale.offsetOf(item) / itemWidth)
    return [index, cells.current?.children[index]?.textContent ?? '']
  })

  // The role, the focus and the slider's range come after `rest`, so a caller cannot replace them.
  // The row is shifted left by half an item to put the middle of the first one at offset 0: with a
  // width of 40 it spans -20 to 20, and the second is centred at 40. A tap 40 to the right of the
  // middle at offset 80 asks the scale for the item at 120.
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
        <div ref={cells} className={styles.cells} style={{ marginLeft: -itemWidth / 2 }}>
          {items.map((item, index) => (
            <div key={index} className={styles.cell} style={{ width: itemWidth }}>
              {itemBuilder(item)}
            </div>
          ))}
        </div>
      </ScrollStrip>
    </div>
  )
}
