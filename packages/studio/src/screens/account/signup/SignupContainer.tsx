/*
 * Runs the first step of signing up by email. The typed address lives in a draft, and going on
 * asks the service whether an account has it already. A known address brings a complaint and the
 * person stays here; a new one is handed to the next page, which asks for the rest.
 */
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import { useRouter } from '../../../ui/router/useRouter.ts'
import { useDraft } from '../account_page/drafts.ts'
import { SignupFooter, type SignupFooterServices } from '../account_page/SignupFooter.tsx'
import { type EntranceServices, useEntrance } from '../account_page/useEntrance.ts'
import { Signup } from './Signup.tsx'

type Props = EntranceServices & SignupFooterServices & Named<'AuthClient'>

export function SignupContainer(services: Props) {
  const { push } = useRouter()
  const { isLoading, wait, signInWith, complain } = useEntrance(services)
  const [{ email }, changeDraft] = useDraft('signup', { email: '' })

  const goOn = () =>
    wait(async () => {
      // Asked before the next page, so nobody fills in a password and a birth date for an address
      // that is taken.
      if (await services.authClient.checkLoginAccountExists2(email)) {
        complain(t.user.signup.emailAlreadyRegistered)
      } else {
        await push('/signup_email', { email })
      }
    })

  return (
    <Signup
      isLoading={isLoading}
      email={email}
      onEmail={(email) => changeDraft({ email })}
      onContinue={goOn}
      onProvider={(provider) => signInWith(provider, t.user.signup.createNewAccount)}
      footer={<SignupFooter {...services} />}
    />
  )
}
