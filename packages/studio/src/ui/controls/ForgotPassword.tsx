/*
 * A `Pressable` that looks like a link and brings its own translated text; a given `className`
 * adds to its style.
 */
import { t } from '../../i18n/strings.ts'
import styles from './buttons.module.css'
import { Pressable, type PressableProps } from './Pressable.tsx'

export const ForgotPassword = ({ className = '', ...rest }: Omit<PressableProps, 'children'>) => (
  <Pressable {...rest} className={`${styles.link} ${className}`}>
    {t.common.forgotPassword}
  </Pressable>
)
