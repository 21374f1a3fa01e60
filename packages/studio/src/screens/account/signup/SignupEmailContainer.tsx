import { useState } from 'react'
import { getCountryCode } from '../../../i18n/locale.ts'
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import { useLoaded } from '../../../ui/loading/useLoaded.ts'
import { LoadFrame } from '../../../ui/pages/LoadFrame.tsx'
import { useDraft } from '../account_page/drafts.ts'
import { SignupFooter, type SignupFooterServices } from '../account_page/SignupFooter.tsx'
import { type EntranceServices, useEntrance } from '../account_page/useEntrance.ts'
import { SignupEmail } from './SignupEmail.tsx'

type Props = EntranceServices & SignupFooterServices & Named<'UserClient'> & { readonly email: string }

export function SignupEmailContainer({ email, ...services }: Props) {
  const { authenticationService, errorReportingService, userClient } = services
  const { isLoading, wait, enter } = useEntrance(services)
  const [draft, changeDraft] = useDraft(
    'signup_email',
    { password: '', countryCode: getCountryCode() ?? '', birthDate: '2000-01-01' },
    ['password'],
  )
  const [captchaCode, setCaptchaCode] = useState('')
  const [isCaptchaInvalid, setCaptchaInvalid] = useState(false)
  const loaded = useLoaded(() =>
    Promise.all([userClient.getCountries1(), authenticationService.generateCaptchaImage()]),
  )

  const signUp = () =>
    wait(async () => {
      setCaptchaInvalid(false)
      const result = await authenticationService.emailSignup({ ...draft, email, captchaCode })
      if (result === 'captchaInvalid') setCaptchaInvalid(true)
      else await enter(result, t.user.signup.signupFailed)
    })

  return (
    <LoadFrame loaded={loaded} errorReporting={errorReportingService}>
      {([countries, captchaImage]) => (
        <SignupEmail
          isLoading={isLoading}
          email={email}
          countries={countries}
          captchaImage={captchaImage}
          isCaptchaInvalid={isCaptchaInvalid}
          captchaCode={captchaCode}
          onCaptchaCode={setCaptchaCode}
          {...draft}
          onChange={changeDraft}
          onSignUp={signUp}
          footer={<SignupFooter {...services} />}
        />
      )}
    </LoadFrame>
  )
}
