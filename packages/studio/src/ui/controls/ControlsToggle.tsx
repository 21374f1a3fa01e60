import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import styles from './ControlsToggle.module.css'
import { Switch, type SwitchProps } from './Switch.tsx'

interface Props extends SwitchProps {
  icon: TamaroIconName
  text: string
}

/** A row of settings that is on or off; a tap anywhere on it counts. */
export const ControlsToggle = ({ icon, text, ...rest }: Props) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the switch is one
  <label className={styles.row}>
    <TamaroIcon icon={icon} width={16} />
    <span className={styles.text}>{text}</span>
    <Switch {...rest} />
  </label>
)
