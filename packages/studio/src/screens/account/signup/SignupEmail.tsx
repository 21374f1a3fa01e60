import type { Country } from '@quavella/qv_api_client/contract/account'
import type { ReactNode } from 'react'
import { t } from '../../../i18n/strings.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Input } from '../../../ui/controls/Input.tsx'
import { PasswordInput } from '../../../ui/controls/PasswordInput.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import { AccountForm } from '../account_page/AccountForm.tsx'
import { AccountPage } from '../account_page/AccountPage.tsx'
import { BirthDateButton } from '../account_page/BirthDateButton.tsx'
import { CountryPicker } from '../account_page/CountryPicker.tsx'
import { passwordError } from './checks.ts'
import styles from './SignupEmail.module.css'

interface Draft {
  readonly password: string
  readonly countryCode: string
  /** yyyy-MM-dd */
  readonly birthDate: string
}

/** What only people can answer. */
export interface Captcha {
  /** The address of a picture whose text is to be repeated. */
  readonly picture?: string
  /** In words, for who can't see the picture. */
  readonly question?: string
}

interface Props extends Draft {
  isLoading: boolean
  email: string
  countries: readonly Country[]
  onChange: (changed: Partial<Draft>) => void
  captcha: Captcha
  captchaCode: string
  onCaptchaCode: (text: string) => void
  /** What the service said of the answer, until that is changed: the form shows each new object. */
  captchaErrors: { captcha: string } | undefined
  onNewPicture: Press
  onQuestion: Press
  onSignUp: Press
  footer: ReactNode
}

export const SignupEmail = ({ onChange, captcha: { picture, question }, ...props }: Props) => (
  <AccountPage title={t.user.signup.createNewAccount} isLoading={props.isLoading} footer={props.footer}>
    <AccountForm submitText={t.user.signup.signUp} errors={props.captchaErrors} onSubmit={props.onSignUp}>
      {/* Read only, not disabled: password managers keep it with the password. */}
      <Input name="email" label={t.user.signup.email} autoComplete="username" readOnly value={props.email} />
      <PasswordInput
        name="password"
        label={t.user.login.password}
        hintText={t.user.login.password}
        helperText={t.user.signup.passwordSubLabel}
        autoComplete="new-password"
        enterKeyHint="next"
        validator={passwordError}
        value={props.password}
        onChange={(password) => onChange({ password })}
      />
      <CountryPicker
        countries={props.countries}
        countryCode={props.countryCode}
        onChange={(countryCode) => onChange({ countryCode })}
      />
      <BirthDateButton birthDate={props.birthDate} onChange={(birthDate) => onChange({ birthDate })} />
      <div className={styles.captcha}>
        {question === undefined && (
          <img
            className={styles.picture}
            src={picture}
            alt={t.user.signup.captchaPicture}
            width={320}
            height={110}
          />
        )}
        <div className={styles.others}>
          <Button size="small" onPress={props.onNewPicture}>
            {t.user.signup.anotherPicture}
          </Button>
          <Button size="small" onPress={props.onQuestion}>
            {t.user.signup.withoutPicture}
          </Button>
        </div>
        {/* A question gets a field of its own: with the focus there, a screen reader speaks it at once. */}
        <Input
          key={question}
          autoFocus={question !== undefined}
          name="captcha"
          label={question ?? t.user.signup.repeatTextAbove}
          inputMode={question === undefined ? 'text' : 'numeric'}
          autoCapitalize="characters"
          autoComplete="off"
          enterKeyHint="go"
          validator={(text) => (text ? undefined : t.user.signup.wrongCaptchaAnswer)}
          value={props.captchaCode}
          onChange={props.onCaptchaCode}
        />
      </div>
    </AccountForm>
  </AccountPage>
)
