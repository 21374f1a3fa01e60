import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import styles from './Pill.module.css'
import { Pressable, type PressableProps } from './Pressable.tsx'

interface Props extends Omit<PressableProps, 'className'> {
  selected: boolean
}

/** A chip that can be chosen, with a `PillText` or a `PillHeart` in it. */
export const Pill = ({ selected, children, ...rest }: Props) => (
  <Pressable {...rest} className={styles.pill} aria-pressed={selected}>
    <span className={styles.fill} data-theme-set="inverted" />
    <span className={styles.content} data-theme-set={selected ? 'inverted' : 'secondaryBase'}>
      {children}
    </span>
  </Pressable>
)

/** A check mark comes in beside the text of a chosen pill; its width stays. */
export const PillText = ({ children }: { children: string }) => (
  <span className={styles.text}>
    <span className={styles.check}>
      <TamaroIcon icon="ok" width={16} token="backgroundElevatedBase" themeSet="base" />
    </span>
    <span className={styles.words}>{children}</span>
  </span>
)

/** A heart that fills when it is chosen. The pill needs a name for screen readers. */
export const PillHeart = () => (
  <span className={styles.hearts}>
    <TamaroIcon icon="heartInactive" width={16} themeSet="base" />
    <TamaroIcon icon="heart" width={16} themeSet="inverted" />
  </span>
)
