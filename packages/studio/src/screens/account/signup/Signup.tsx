/*
 * Lays out the first step of signing up: the buttons of the sign-in providers, then a form that
 * asks for nothing but an email address. It keeps no state, so each typed text goes out through
 * its props and has to come back as the new value. The address is checked by the rules for new
 * accounts, which ask for one that is filled in, not too long and well formed.
 */
import type { SigninProvider } from '@quavella/qv_api_client/contract/fields'
import type { ReactNode } from 'react'
import { t } from '../../../i18n/strings.ts'
import { Input } from '../../../ui/controls/Input.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import { AccountForm } from '../account_page/AccountForm.tsx'
import { AccountPage } from '../account_page/AccountPage.tsx'
import { ProviderButtons } from '../account_page/ProviderButtons.tsx'
import { emailError } from './checks.ts'

interface Props {
  isLoading: boolean
  email: string
  /**
   * Must lead to a new `email`, or the field falls back to the old text.
   */
  onEmail: (text: string) => void
  onContinue: Press
  onProvider: (provider: SigninProvider) => unknown
  footer: ReactNode
}

export const Signup = ({ isLoading, email, onEmail, onContinue, onProvider, footer }: Props) => (
  <AccountPage title={t.user.signup.createNewAccount} isLoading={isLoading} footer={footer}>
    <ProviderButtons isSignup onPress={onProvider} />
    <AccountForm
      title={t.user.signup.signUpWithEmail}
      submitText={t.user.signup.startMakingMusic}
      submitWidth={200}
      data-testid="signUp"
      onSubmit={onContinue}
    >
      <Input
        name="email"
        data-testid="email"
        hintText={t.user.signup.email}
        aria-label={t.user.signup.email}
        inputMode="email"
        autoCapitalize="none"
        autoComplete="email"
        enterKeyHint="go"
        validator={emailError}
        value={email}
        onChange={onEmail}
      />
    </AccountForm>
  </AccountPage>
)
