/*
 * Runs the second step of signing up by email, for the address that the first step handed over.
 * The countries and a first captcha picture are loaded before the form shows. Password, country
 * and birth date live in a draft, while the captcha and its answer are plain state. Signing up
 * sends all of it together; a wrong captcha answer keeps the person on the form, and any other
 * result goes on to `enter`.
 */
import { useState } from 'react'
import { getCountryCode } from '../../../i18n/locale.ts'
import { LocaleSettings, t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import { tellFailure } from '../../../ui/error_reporting/tellFailure.ts'
import { useLoaded } from '../../../ui/loading/useLoaded.ts'
import { LoadFrame } from '../../../ui/pages/LoadFrame.tsx'
import { useDraft } from '../account_page/drafts.ts'
import { SignupFooter, type SignupFooterServices } from '../account_page/SignupFooter.tsx'
import { type EntranceServices, useEntrance } from '../account_page/useEntrance.ts'
import { type Captcha, SignupEmail } from './SignupEmail.tsx'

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
  // Empty until somebody asks for another picture or a question; from then on it takes the place
  // of the captcha that was loaded with the page.
  const [newCaptcha, setNewCaptcha] = useState<Captcha>()
  // Each of these two makes a captcha with one field only. As it replaces the former one whole,
  // the form changes from picture to question and back without a flag of its own.
  const drawPicture = async () => ({ picture: await authenticationService.generateCaptchaImage() })
  const askQuestion = async () => ({
    question: await userClient.getCaptchaQuestion(LocaleSettings.getLocale()),
  })
  // Both are asked for at the same time, and the form needs both: if either fails, the whole load
  // does.
  const loaded = useLoaded(() => Promise.all([userClient.getCountries1(), drawPicture()]))

  const signUp = () =>
    wait(async () => {
      // Takes away the message of the last try, so that it doesn't stand there while the new
      // answer is on its way.
      setCaptchaErrors(undefined)
      const result = await authenticationService.emailSignup({ ...draft, email, captchaCode })
      if (result === 'captchaInvalid') setCaptchaErrors({ captcha: t.user.signup.wrongCaptchaAnswer })
      else await enter(result, t.user.signup.signupFailed)
    })

  /** For a picture that can't be seen or read, or whose session has gone. */
  const renewCaptcha = (make: () => Promise<Captcha>) =>
    tellFailure(snackBarService, async () => {
      // Comes first, since it can fail: then the old captcha, the typed answer and its message all
      // stay together. Once there is a new captcha, the old answer no longer belongs to it.
      setNewCaptcha(await make())
      setCaptchaCode('')
      setCaptchaErrors(undefined)
    })

  return (
    <LoadFrame loaded={loaded} errorReporting={errorReportingService}>
      {([countries, captcha]) => (
        <SignupEmail
          isLoading={isLoading}
          email={email}
          countries={countries}
          captcha={newCaptcha ?? captcha}
          captchaErrors={captchaErrors}
          onNewPicture={() => renewCaptcha(drawPicture)}
          onQuestion={() => renewCaptcha(askQuestion)}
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
