/*
 * Completes a sign-up that began with a provider, whose login token arrives with the route. The
 * country and the birth date come from a draft, and the countries to choose from are loaded before
 * the form shows. The service's answer then decides between three ways: enter the app, go back
 * with a message, or go on to the page that merges accounts.
 */
import { isApple } from '../../../app/authentication/AuthenticationService.ts'
import { getCountryCode } from '../../../i18n/locale.ts'
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import { useLoaded } from '../../../ui/loading/useLoaded.ts'
import { LoadFrame } from '../../../ui/pages/LoadFrame.tsx'
import type { RouteExtras } from '../../../ui/router/RouteExtras.ts'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { useDraft } from '../account_page/drafts.ts'
import { SignupFooter, type SignupFooterServices } from '../account_page/SignupFooter.tsx'
import { type EntranceServices, useEntrance } from '../account_page/useEntrance.ts'
import { SignupSocial } from './SignupSocial.tsx'

type Props = EntranceServices & SignupFooterServices & Named<'UserClient'> & RouteExtras['/signup_social']

export function SignupSocialContainer({ loginToken, title, ...services }: Props) {
  const { authenticationService, errorReportingService, userClient } = services
  const { push, pop } = useRouter()
  const { isLoading, wait, enter, say } = useEntrance(services)
  const [draft, changeDraft] = useDraft('signup_social', {
    countryCode: getCountryCode() ?? '',
    birthDate: '2000-01-01',
  })
  const loaded = useLoaded(() => userClient.getCountries1())

  const signUp = () =>
    wait(async () => {
      const result = await authenticationService.socialSignup({ loginToken, ...draft })
      if (result !== 'accountMergeRequired') {
        // Every result but the call for a merge ends up here, failures that come as a result
        // included.
        await enter(result, t.user.signup.signupFailed)
      } else if (isApple(loginToken)) {
        // No merge page for an Apple token: the person goes back, and only then is told to log in
        // another way.
        await pop()
        say(t.user.signup.accountExistsAlternativeLogin)
      } else {
        // The merge page signs up once more with the same data and a password, so it needs the
        // token and the draft too.
        await push('/signup_social_merge', { loginToken, ...draft })
      }
    })

  return (
    <LoadFrame loaded={loaded} errorReporting={errorReportingService}>
      {(countries) => (
        <SignupSocial
          title={title}
          isLoading={isLoading}
          countries={countries}
          {...draft}
          onChange={changeDraft}
          onSignUp={signUp}
          footer={<SignupFooter {...services} />}
        />
      )}
    </LoadFrame>
  )
}
