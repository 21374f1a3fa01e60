/*
 * Draws a button for each provider and tells the parent which one was pressed. The looks give the
 * icon and colours and, by the order of their keys, the order on screen; the labels give the
 * words, which differ between login and signup except for Microsoft.
 */
import type { SigninProvider } from '@quavella/qv_api_client/contract/fields'
import { t } from '../../../i18n/strings.ts'
import { SSOButton } from '../../../ui/controls/SSOButton.tsx'
import styles from './ProviderButtons.module.css'

interface Props {
  /** Whether the buttons make an account, or lead into one. */
  isSignup?: boolean
  onPress: (provider: SigninProvider) => unknown
}

const none = 'transparent'

/**
 * A new provider needs an entry here and in the labels. The icon is a file name without its folder
 * and ending: 'google_sso' becomes assets/images/sso/google_sso.svg.
 */
const looks = {
  facebook: {
    icon: 'facebook_sso_inverted',
    backgroundColor: '#0b66ff',
    outlineColor: none,
    labelColor: '#fff',
  },
  googleplus: { icon: 'google_sso', backgroundColor: '#fff', outlineColor: '#000', labelColor: '#000' },
  apple: { icon: 'apple_sso', backgroundColor: '#000', outlineColor: none, labelColor: '#fff' },
  microsoft: {
    icon: 'microsoft_sso_inverted',
    backgroundColor: '#f04e1f',
    outlineColor: none,
    labelColor: '#fff',
  },
}

export function ProviderButtons({ isSignup = false, onPress }: Props) {
  const { login, signup } = t.user
  // Typed as a full record, so that a provider without a label does not compile.
  const labels: Readonly<Record<SigninProvider, string>> = {
    facebook: isSignup ? signup.signUpWithFacebook : login.logInWithFacebook,
    googleplus: isSignup ? signup.signUpWithGoogle : login.logInWithGoogle,
    apple: isSignup ? signup.signUpWithApple : login.logInWithApple,
    microsoft: login.microsoftSchoolAccount,
  }
  return (
    <div className={styles.buttons}>
      {(Object.keys(looks) as SigninProvider[]).map((provider) => {
        // What is left after the icon is spread onto SSOButton, so the colour keys must bear the
        // names of its props.
        const { icon, ...colors } = looks[provider]
        return (
          <SSOButton
            key={provider}
            {...colors}
            iconPath={`assets/images/sso/${icon}.svg`}
            iconHeight={20}
            label={labels[provider]}
            onPress={() => onPress(provider)}
          />
        )
      })}
    </div>
  )
}
