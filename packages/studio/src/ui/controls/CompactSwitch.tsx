/*
 * A `Switch` whose class is set after the caller's props.
 */
import styles from './Switch.module.css'
import { Switch, type SwitchProps } from './Switch.tsx'

export const CompactSwitch = (props: SwitchProps) => <Switch {...props} className={styles.compact} />
