/*
 * Lays a range input over a drawn wedge and reports each move at once, then a final value on
 * release. While it is held, a local value is shown in place of the prop, so the thumb follows the
 * finger whatever the caller does meanwhile.
 */
import { useRef, useState } from 'react'
import { t } from '../../i18n/strings.ts'
import styles from './VocalEditor.module.css'

interface Props {
  /** From 0 to 1. */
  value: number
  isDisabled: boolean
  /** Final when the finger leaves. */
  onChange: (value: number, isFinal: boolean) => void
}

/**
 * Read out in place of the bare number: 0.35 becomes 35%.
 */
const percent = new Intl.NumberFormat('en', { style: 'percent' })

/** A wedge: the further to the right, the more. */
export function StrengthSlider({ value, isDisabled, onChange }: Props) {
  const [held, setHeld] = useState<number>()
  // Kept beside the state so that `end` sends the value of the latest change without waiting for a
  // render.
  const last = useRef(value)
  const shown = held ?? value
  const end = () => {
    // Releasing the pointer and a later blur can both end up here. Once nothing is held the call
    // is ignored, as it is when the slider was focused but not moved.
    if (held === undefined) return
    setHeld(undefined)
    onChange(last.current, true)
  }
  return (
    <div className={styles.strength} data-disabled={isDisabled || undefined}>
      <svg className={styles.wedge} viewBox="0 0 100 36" preserveAspectRatio="none" aria-hidden="true">
        <linearGradient id="vocal-tuner-strength">
          <stop stopColor="var(--essential-primary)" />
          <stop offset="1" stopColor="var(--essential-iron-wine)" />
        </linearGradient>
        <path d="M0 36 L100 0 V36 Z" fill="url(#vocal-tuner-strength)" />
      </svg>
      <input
        type="range"
        className={styles.slider}
        data-testid="vocal-tuner-strength"
        aria-label={t.contributor.adjustVocalTunerStrength}
        aria-valuetext={percent.format(shown)}
        min={0}
        max={1}
        step={0.01}
        value={shown}
        disabled={isDisabled}
        onChange={({ currentTarget: { valueAsNumber } }) => {
          last.current = valueAsNumber
          setHeld(valueAsNumber)
          onChange(valueAsNumber, false)
        }}
        onPointerUp={end}
        onPointerCancel={end}
        onKeyUp={end}
        onBlur={end}
      />
    </div>
  )
}
