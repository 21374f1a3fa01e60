import styles from './PillToggle.module.css'
import { Pressable } from './Pressable.tsx'

interface PillToggleItem<Value> {
  value: Value
  text: string
}

interface Props<Value> {
  items: readonly PillToggleItem<Value>[]
  value: Value | undefined
  onChange: (value: Value) => void
  'aria-label'?: string
}

/** A choice between a few values, all in sight. */
export const PillToggle = <Value,>({
  items,
  value: selected,
  onChange,
  'aria-label': label,
}: Props<Value>) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a flex box everywhere
  <div className={styles.toggle} role="group" aria-label={label}>
    {items.map(({ value, text }) => (
      <Pressable
        key={text}
        className={styles.segment}
        aria-pressed={value === selected}
        onPress={() => value !== selected && onChange(value)}
      >
        <span data-theme-set={value === selected ? 'inverted' : undefined}>{text}</span>
      </Pressable>
    ))}
  </div>
)
