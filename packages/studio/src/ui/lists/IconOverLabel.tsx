import { AsyncButton, type AsyncButtonProps } from '../controls/AsyncButton.tsx'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import type { ColorToken } from '../themes/tamaroTokens.ts'
import { variableOf } from '../themes/tint.ts'
import styles from './IconOverLabel.module.css'

interface Props extends Omit<AsyncButtonProps, 'icon' | 'className' | 'children'> {
  icon: TamaroIconName
  label: string
  /** For a page that is not shown. */
  subdued?: boolean
  /** For what can't be done now. It can be pressed all the same, to hear why. */
  unavailable?: boolean
  /** Something is on. */
  dot?: boolean
  dotToken?: ColorToken
}

/** An item of a navigation bar or of a row of tools. */
export const IconOverLabel = ({
  icon,
  label,
  subdued = false,
  unavailable = false,
  dot = false,
  dotToken = 'essentialPrimary',
  ...rest
}: Props) => (
  <AsyncButton
    {...rest}
    className={styles.item}
    data-subdued={subdued || undefined}
    data-unavailable={unavailable || undefined}
  >
    <TamaroIcon icon={icon} width={16} color="currentColor" />
    <span className={styles.label}>{label}</span>
    <span className={styles.dot} data-on={dot || undefined} style={{ background: variableOf(dotToken) }} />
  </AsyncButton>
)
