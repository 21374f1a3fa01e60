import styles from './ScrollWheel.module.css'

interface Props {
  selected: boolean
  text: string
}

/** The usual label of an item wheel: a pill when it is the chosen one. */
export const StandardScrollWheelItem = ({ selected, text }: Props) => (
  <span
    className={styles.item}
    data-selected={selected || undefined}
    data-theme-set={selected ? 'inverted' : 'base'}
  >
    <span className={styles.itemText}>{text}</span>
  </span>
)
