/*
 * Lays out the form that completes a sign-up through a provider, with a country and a birth date.
 * It holds no state: the values come in as props, and each control reports its change to the
 * owner, who passes the new values back down.
 */
import type { Country } from '@quavella/qv_api_client/contract/account'
import type { ReactNode } from 'react'
import { t } from '../../../i18n/strings.ts'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import { AccountForm } from '../account_page/AccountForm.tsx'
import { AccountPage } from '../account_page/AccountPage.tsx'
import { BirthDateButton } from '../account_page/BirthDateButton.tsx'
import { CountryPicker } from '../account_page/CountryPicker.tsx'

interface Props {
  title: string
  isLoading: boolean
  countries: readonly Country[]
  countryCode: string
  /** yyyy-MM-dd */
  birthDate: string
  /**
   * Carries only the field that was changed, such as a birth date without a country. The owner has
   * to merge it into the rest rather than replace both.
   */
  onChange: (changed: { countryCode?: string; birthDate?: string }) => void
  onSignUp: Press
  footer: ReactNode
}

/** Asks for what a sign-in provider does not tell. */
export const SignupSocial = (props: Props) => (
  <AccountPage title={props.title} isLoading={props.isLoading} footer={props.footer}>
    <AccountForm submitText={t.user.signup.signUp} onSubmit={props.onSignUp}>
      <CountryPicker
        countries={props.countries}
        countryCode={props.countryCode}
        onChange={(countryCode) => props.onChange({ countryCode })}
      />
      <BirthDateButton birthDate={props.birthDate} onChange={(birthDate) => props.onChange({ birthDate })} />
    </AccountForm>
  </AccountPage>
)
