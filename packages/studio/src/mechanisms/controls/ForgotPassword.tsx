import type { ComponentProps } from 'react'
import { t } from '../../i18n/strings.ts'
import styles from './buttons.module.css'

interface Props extends Omit<ComponentProps<'button'>, 'children'> {
  onClick: () => void
}

export const ForgotPassword = ({ className = '', ...rest }: Props) => (
  <button type="button" {...rest} className={`${styles.link} ${className}`}>
    {t.common.forgotPassword}
  </button>
)
