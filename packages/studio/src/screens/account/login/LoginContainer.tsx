/*
 * Holds what is typed on the login page and joins the page to the services. Password and provider
 * logins both run through useEntrance, which keeps the loading state and tells of failures.
 */
import { useState } from 'react'
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import { useDraft } from '../account_page/drafts.ts'
import { type EntranceServices, useEntrance } from '../account_page/useEntrance.ts'
import { Login } from './Login.tsx'

type Props = EntranceServices & Named<'QuavellaWebService'>

export function LoginContainer(services: Props) {
  const { authenticationService, quavellaWebService } = services
  const { isLoading, wait, enter, signInWith } = useEntrance(services)
  const [{ username }, changeDraft] = useDraft('login', { username: '' })
  // Plain state, so it is gone with the page. In the draft it would come back, and be written to
  // sessionStorage unless listed as a secret.
  const [password, setPassword] = useState('')

  const logIn = () =>
    wait(async () => {
      // A refusal comes back as a result, which enter tells of; a thrown error goes to wait.
      await enter(await authenticationService.emailLogin(username, password), t.user.login.loginFailed)
    })

  return (
    <Login
      isLoading={isLoading}
      username={username}
      password={password}
      onUsername={(username) => changeDraft({ username })}
      onPassword={setPassword}
      onLogIn={logIn}
      onProvider={(provider) => signInWith(provider, t.user.login.ageCheck)}
      onForgotPassword={quavellaWebService.pushForgotPasswordInWeb}
    />
  )
}
