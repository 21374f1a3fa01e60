/*
 * Lays out the login page: the provider buttons, a form for name and password, and the link for a
 * forgotten password as the footer. It has no state of its own. Both texts come in as props and
 * each change goes back through onUsername or onPassword, so a field shows only what the parent
 * has accepted. Each field has a validator that passes its own message to entryError.
 */
import type { SigninProvider } from '@quavella/qv_api_client/contract/fields'
import { t } from '../../../i18n/strings.ts'
import { ForgotPassword } from '../../../ui/controls/ForgotPassword.tsx'
import { Input } from '../../../ui/controls/Input.tsx'
import { PasswordInput } from '../../../ui/controls/PasswordInput.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import { AccountForm } from '../account_page/AccountForm.tsx'
import { AccountPage } from '../account_page/AccountPage.tsx'
import { ProviderButtons } from '../account_page/ProviderButtons.tsx'
import { entryError } from '../signup/checks.ts'

interface Props {
  /**
   * Goes to AccountPage alone; neither the form nor the provider buttons are told.
   */
  isLoading: boolean
  /**
   * Either an email address or a username. The field therefore asks for the email keyboard, but
   * without capitals, and is filled in by the browser as a username.
   */
  username: string
  password: string
  onUsername: (text: string) => void
  onPassword: (text: string) => void
  /**
   * Runs when the form is submitted.
   */
  onLogIn: Press
  /**
   * ProviderButtons gets no isSignup here, so it falls back to false and shows the labels for
   * logging in.
   */
  onProvider: (provider: SigninProvider) => unknown
  onForgotPassword: Press
}

export const Login = (props: Props) => (
  <AccountPage
    title={t.user.login.welcomeBack}
    isLoading={props.isLoading}
    footer={<ForgotPassword onPress={props.onForgotPassword} />}
  >
    <ProviderButtons onPress={props.onProvider} />
    <AccountForm
      title={t.user.login.logInWithEmail}
      submitText={t.user.login.logIn}
      submitWidth={120}
      data-testid="logIn"
      onSubmit={props.onLogIn}
    >
      <Input
        name="emailOrUsername"
        data-testid="emailOrUsername"
        hintText={t.user.login.emailOrUsername}
        aria-label={t.user.login.emailOrUsername}
        inputMode="email"
        autoCapitalize="none"
        autoComplete="username"
        enterKeyHint="next"
        validator={(text) => entryError(text, t.user.login.enterEmailOrUsername)}
        value={props.username}
        onChange={props.onUsername}
      />
      <PasswordInput
        name="password"
        data-testid="password"
        hintText={t.user.login.password}
        aria-label={t.user.login.password}
        autoComplete="current-password"
        enterKeyHint="go"
        validator={(text) => entryError(text, t.user.signup.pwEnter)}
        value={props.password}
        onChange={props.onPassword}
      />
    </AccountForm>
  </AccountPage>
)
