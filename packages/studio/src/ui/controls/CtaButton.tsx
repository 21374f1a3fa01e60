import { AsyncButton, type AsyncButtonProps } from './AsyncButton.tsx'
import styles from './buttons.module.css'

type Props = Omit<AsyncButtonProps, 'icon' | 'minimumDuration' | 'className'>

/** The one thing that a page wants the user to do. */
export const CtaButton = (props: Props) => <AsyncButton {...props} className={styles.cta} />
