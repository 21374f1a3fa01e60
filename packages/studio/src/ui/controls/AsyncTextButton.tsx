/*
 * An `AsyncButton` that looks like text; a given `className` adds to that look.
 */
import { AsyncButton, type AsyncButtonProps } from './AsyncButton.tsx'
import styles from './buttons.module.css'

export const AsyncTextButton = ({ className = '', ...rest }: AsyncButtonProps) => (
  <AsyncButton {...rest} className={`${styles.text} ${className}`} />
)
