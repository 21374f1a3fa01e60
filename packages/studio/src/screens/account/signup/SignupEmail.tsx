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

interface Props extends Draft {
  isLoading: boolean
  email: string
  countries: readonly Country[]
  onChange: (changed: Partial<Draft>) => void
  /** The address of a picture whose text is to be repeated. */
  captchaImage: string
  captchaCode: string
  onCaptchaCode: (text: string) => void
  /** What the service said of the text, until that is changed: the form shows each new object. */
  captchaErrors: { captcha: string } | undefined
  onNewCaptcha: Press
  onSignUp: Press
  footer: ReactNode
}

export const SignupEmail = ({ onChange, ...props }: Props) => (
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
        <img className={styles.picture} src={props.captchaImage} alt="" width={320} height={110} />
        <Button size="small" style={{ justifySelf: 'start' }} onPress={props.onNewCaptcha}>
          {t.user.signup.anotherPicture}
        </Button>
        <Input
          name="captcha"
          label={t.user.signup.repeatTextAbove}
          autoCapitalize="characters"
          autoComplete="off"
          enterKeyHint="go"
          validator={(text) => (text ? undefined : t.user.signup.wrongPictureText)}
          value={props.captchaCode}
          onChange={props.onCaptchaCode}
        />
      </div>
    </AccountForm>
  </AccountPage>
)
