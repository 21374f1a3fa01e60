/*
 * Repeats the provider's sign-up, this time with the password of the account that already exists.
 * Token, birth date and country come unchanged from the page before, so only the password is asked
 * for here.
 */
import { useState } from 'react'
import { t } from '../../../i18n/strings.ts'
import type { RouteExtras } from '../../../ui/router/RouteExtras.ts'
import { SignupFooter, type SignupFooterServices } from '../account_page/SignupFooter.tsx'
import { type EntranceServices, useEntrance } from '../account_page/useEntrance.ts'
import { SignupSocialMerge } from './SignupSocialMerge.tsx'

type Props = EntranceServices & SignupFooterServices & RouteExtras['/signup_social_merge']

export function SignupSocialMergeContainer({ loginToken, birthDate, countryCode, ...services }: Props) {
  const { authenticationService, quavellaWebService } = services
  const { isLoading, wait, enter } = useEntrance(services)
  // Plain state, not a draft as on the other sign-up pages: it is gone as soon as this page is.
  const [password, setPassword] = useState('')

  const merge = () =>
    wait(async () => {
      // `mergePassword` is what sets this call apart from the first one, which was answered with
      // the need to merge.
      const signup = { loginToken, birthDate, countryCode, mergePassword: password }
      const result = await authenticationService.socialSignup(signup)
      await enter(result, t.user.signup.signupFailed)
    })

  return (
    <SignupSocialMerge
      isLoading={isLoading}
      password={password}
      onPassword={setPassword}
      onMerge={merge}
      onForgotPassword={quavellaWebService.pushForgotPasswordInWeb}
      footer={<SignupFooter {...services} />}
    />
  )
}
