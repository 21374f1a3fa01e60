/*
 * Lays out the page that asks for the password of an existing account, so that a provider's
 * sign-in can be joined to it. The owner keeps the typed password and does the merging; this part
 * only shows the form and passes on what is pressed.
 */
import type { ReactNode } from 'react'
import { t } from '../../../i18n/strings.ts'
import { ForgotPassword } from '../../../ui/controls/ForgotPassword.tsx'
import { PasswordInput } from '../../../ui/controls/PasswordInput.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import { AccountForm } from '../account_page/AccountForm.tsx'
import { AccountPage } from '../account_page/AccountPage.tsx'
import { entryError } from './checks.ts'
import styles from './SignupSocialMerge.module.css'

interface Props {
  isLoading: boolean
  /**
   * Checked only for being there and not being too long. The rules for new passwords, such as one
   * letter and one number, are left out, since this one exists already and the service decides
   * whether it fits.
   */
  password: string
  onPassword: (text: string) => void
  onMerge: Press
  onForgotPassword: Press
  footer: ReactNode
}

/** The provider's address already has an account, which its password opens. */
export const SignupSocialMerge = (props: Props) => (
  <AccountPage title={t.user.signup.mergeAccount} isLoading={props.isLoading} footer={props.footer}>
    <AccountForm submitText={t.user.login.logIn} onSubmit={props.onMerge}>
      <h2 className={styles.title}>{t.user.signup.accountExistsWithEmail}</h2>
      <p className={styles.text}>{t.user.signup.enterPasswordToMerge}</p>
      <PasswordInput
        name="password"
        label={t.user.login.password}
        hintText={t.user.login.password}
        autoComplete="current-password"
        enterKeyHint="go"
        validator={(text) => entryError(text, t.user.signup.pwEnter)}
        value={props.password}
        onChange={props.onPassword}
      />
      <ForgotPassword className={styles.forgotPassword} onPress={props.onForgotPassword} />
    </AccountForm>
  </AccountPage>
)
