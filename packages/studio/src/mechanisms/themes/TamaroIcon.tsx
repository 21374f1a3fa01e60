import sprite from './icons.svg?no-inline'
import styles from './TamaroIcon.module.css'
import type { TamaroIconName } from './TamaroIconName.ts'
import { type Tint, tinted } from './tint.ts'

interface Props extends Tint {
  icon: TamaroIconName
  /** In pixels. One size gives the other, none gives 24. */
  width?: number | undefined
  height?: number | undefined
}

/** Without a word for screen readers: what holds the icon gives the name. */
export const TamaroIcon = ({ icon, width, height, ...tint }: Props) => (
  <svg
    {...tinted(tint)}
    className={styles.icon}
    width={width ?? height ?? 24}
    height={height ?? width ?? 24}
    aria-hidden="true"
  >
    <use href={`${sprite}#${icon}`} />
  </svg>
)
