import { useState } from 'react'
import { getCountryCode } from '../../../i18n/locale.ts'
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import { tellFailure } from '../../../ui/error_reporting/tellFailure.ts'
import { useLoaded } from '../../../ui/loading/useLoaded.ts'
import { LoadFrame } from '../../../ui/pages/LoadFrame.tsx'
import { useDraft } from '../account_page/drafts.ts'
import { SignupFooter, type SignupFooterServices } from '../account_page/SignupFooter.tsx'
import { type EntranceServices, useEntrance } from '../account_page/useEntrance.ts'
import { SignupEmail } from './SignupEmail.tsx'

type Props = EntranceServices & SignupFooterServices & Named<'UserClient'> & { readonly email: string }

export function SignupEmailContainer({ email, ...services }: Props) {
  const { authenticationService, errorReportingService, snackBarService, userClient } = services
  const { isLoading, wait, enter } = useEntrance(services)
  const [draft, changeDraft] = useDraft(
    'signup_email',
    { password: '', countryCode: getCountryCode() ?? '', birthDate: '2000-01-01' },
    ['password'],
  )
  const [captchaCode, setCaptchaCode] = useState('')
  const [captchaErrors, setCaptchaErrors] = useState<{ captcha: string }>()
  const [newImage, setNewImage] = useState<string>()
  const loaded = useLoaded(() =>
    Promise.all([userClient.getCountries1(), authenticationService.generateCaptchaImage()]),
  )

  const signUp = () =>
    wait(async () => {
      setCaptchaErrors(undefined)
      const result = await authenticationService.emailSignup({ ...draft, email, captchaCode })
      if (result === 'captchaInvalid') setCaptchaErrors({ captcha: t.user.signup.wrongPictureText })
      else await enter(result, t.user.signup.signupFailed)
    })

  /** For a picture that can't be read, or whose session has gone. */
  const renewCaptcha = () =>
    tellFailure(snackBarService, async () => {
      setNewImage(await authenticationService.generateCaptchaImage())
      setCaptchaCode('')
      setCaptchaErrors(undefined)
    })

  return (
    <LoadFrame loaded={loaded} errorReporting={errorReportingService}>
      {([countries, captchaImage]) => (
        <SignupEmail
          isLoading={isLoading}
          email={email}
          countries={countries}
          captchaImage={newImage ?? captchaImage}
          captchaErrors={captchaErrors}
          onNewCaptcha={renewCaptcha}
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
