/*
 * Lists the account screens for the demo's page viewer, each with fixed props and without any
 * service behind it. What a screen reports is either ignored or answered by a promise that takes a
 * while, so that waiting buttons can be watched. As no state is kept, no callback changes the
 * props of a screen.
 */
import { accountCalls } from '@quavella/qv_api_client/contract/account'
import { FullPages } from '../demo/FullPages.tsx'
import { SignupFooter } from './account_page/SignupFooter.tsx'
import { NativeLeave } from './experience_switch/NativeLeave.tsx'
import { NativeOptIn } from './experience_switch/NativeOptIn.tsx'
import { NativeWelcome } from './experience_switch/NativeWelcome.tsx'
import { Login } from './login/Login.tsx'
import { Settings } from './settings/Settings.tsx'
import { Signup } from './signup/Signup.tsx'
import { SignupEmail } from './signup/SignupEmail.tsx'
import { SignupSocial } from './signup/SignupSocial.tsx'
import { SignupSocialMerge } from './signup/SignupSocialMerge.tsx'
import { Start } from './start/Start.tsx'

const ignore = () => {}
/**
 * Stays pending for two seconds and then succeeds. It does not fail, so no screen shows here what
 * follows a refusal.
 */
const work = () => new Promise((resolve) => setTimeout(resolve, 2000))

const countries = [
  { code: 'AT', name: 'Austria' },
  { code: 'DE', name: 'Germany' },
  { code: 'SE', name: 'Sweden' },
  { code: 'CH', name: 'Switzerland' },
  { code: 'US', name: 'United States' },
]

/**
 * One element for all the screens that take a footer. The two services have only the members named
 * here; `as never` gets them past the compiler, so a footer that needs another member would fail
 * only when it runs.
 */
const footer = (
  <SignupFooter
    deviceService={{ appVersion: '1.0.0' } as never}
    quavellaWebService={{ pushTerms: ignore, pushPrivacyPolicy: ignore } as never}
  />
)
/**
 * Shared by the screens that ask for country and birth date. The code has to be one from the list
 * above, and the date has the form yyyy-MM-dd that the date button expects.
 */
const person = { countries, countryCode: 'SE', birthDate: '2000-01-01', onChange: ignore }

/**
 * The keys name the pages. Each is a function, so a screen's element is made only when that
 * function is called. Those that can be closed from within take the `close` they are called with;
 * the others leave it out.
 */
const pages = {
  Start: () => <Start onSignUp={work} onLogIn={work} />,
  'Log in': () => (
    <Login
      isLoading={false}
      username=""
      password=""
      onUsername={ignore}
      onPassword={ignore}
      onLogIn={work}
      onProvider={work}
      onForgotPassword={work}
    />
  ),
  'Sign up': () => (
    <Signup isLoading={false} email="" onEmail={ignore} onContinue={work} onProvider={work} footer={footer} />
  ),
  'Sign up by email': () => (
    <SignupEmail
      {...person}
      isLoading={false}
      email="ada@example.org"
      password=""
      captcha={{ picture: accountCalls.captcha.path }}
      captchaCode=""
      onCaptchaCode={ignore}
      captchaErrors={undefined}
      onNewPicture={work}
      onQuestion={work}
      onSignUp={work}
      footer={footer}
    />
  ),
  'Age check': () => (
    <SignupSocial {...person} title="Age check" isLoading={false} onSignUp={work} footer={footer} />
  ),
  Merge: () => (
    <SignupSocialMerge
      isLoading={false}
      password=""
      onPassword={ignore}
      onMerge={work}
      onForgotPassword={ignore}
      footer={footer}
    />
  ),
  Welcome: () => <NativeWelcome onStart={work} onCommunity={ignore} />,
  'Opt in': (close: () => void) => <NativeOptIn onJoin={work} onClose={close} />,
  Leave: (close: () => void) => (
    <NativeLeave onFeedback={work} onLeave={work} onCommunity={ignore} onClose={close} />
  ),
  // The mode stays "system" whatever is chosen, because the choice is ignored.
  Settings: () => (
    <Settings
      themeMode="system"
      onThemeMode={ignore}
      user="Ada Lovelace, ada@example.org"
      appVersion="1.0.0"
      onLogOut={work}
      onLearnMore={work}
    />
  ),
}

export const AccountPages = () => <FullPages pages={pages} />
