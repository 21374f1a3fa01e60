import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import { ScrollStrip } from '../scrolling/ScrollStrip.tsx'
import { Ruler } from './Ruler.tsx'
import styles from './ScrollWheel.module.css'
import { formatDecimals, numberScale } from './scales.ts'
import { useWheel } from './useWheel.ts'
import type { WheelOwner } from './Wheel.ts'

interface Props extends WheelOwner<number>, Omit<ComponentProps<'div'>, 'defaultValue' | 'children'> {
  min: number
  max: number
  /** The value of one tick. */
  step: number
  value: number
  /** What a double tap brings back. */
  defaultValue: number
  /** Takes values between the steps too, and does not snap. */
  continuous?: boolean
  /** Digits after the point where the formatter gives no text. Spoken are as many as a step needs. */
  decimals: number
  labelFormatter?: ((value: number) => string | undefined) | undefined
  /** The chosen value, where it says more than the ruler does. */
  valueFormatter?: ((value: number) => string | undefined) | undefined
}

const decimalsOf = (step: number) => String(step).split('.')[1]?.length ?? 0

/** Chooses a number on a ruler that the user turns. */
export function NumericalScrollWheel({
  min,
  max,
  step,
  value,
  defaultValue,
  continuous = false,
  decimals,
  labelFormatter,
  valueFormatter = labelFormatter,
  onChanged,
  onChangeEnd,
  className = '',
  ...rest
}: Props) {
  const scale = numberScale({ min, max, step, continuous })
  const labelOf = (number: number) => labelFormatter?.(number) ?? formatDecimals(number, decimals)
  const bubble = useRef<HTMLSpanElement>(null)
  const { wheel, slider } = useWheel(value, scale, { onChanged, onChangeEnd }, (number) => {
    const text = valueFormatter?.(number)
    if (bubble.current) bubble.current.textContent = text ?? labelOf(number)
    return [number, text ?? formatDecimals(number, Math.max(decimals, decimalsOf(step)))]
  })

  useLayoutEffect(() => {
    const activate = (isActive: boolean) => bubble.current?.toggleAttribute('data-active', isActive)
    const stopStarts = wheel.scroller.onStart(() => activate(true))
    const stopEnds = wheel.scroller.onEnd(() => activate(false))
    return () => {
      stopStarts()
      stopEnds()
    }
  }, [wheel])

  return (
    <div
      {...rest}
      {...slider}
      role="slider"
      tabIndex={0}
      aria-valuenow={0}
      aria-valuemin={min}
      aria-valuemax={max}
      className={`${styles.frame} ${className}`}
    >
      <ScrollStrip
        scroller={wheel.scroller}
        extent={scale.extent}
        onDoubleTap={() => wheel.reset(defaultValue)}
        className={styles.ruler}
      >
        <Ruler min={min} max={max} step={step} labelOf={labelOf} scroller={wheel.scroller} />
      </ScrollStrip>
      <span className={styles.marker} />
      <span ref={bubble} data-theme-set="inverted" className={styles.bubble} />
    </div>
  )
}
