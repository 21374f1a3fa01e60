/*
 * Lays out the welcome page: a picture of a timeline beside the app's logo, a title and two ways
 * on. It knows nothing of routes or sessions, so whoever renders it decides where both buttons
 * lead.
 */
import { t } from '../../../i18n/strings.ts'
import { AsyncTextButton } from '../../../ui/controls/AsyncTextButton.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import styles from './Start.module.css'
import { TimelinePicture } from './TimelinePicture.tsx'

interface Props {
  /**
   * Signing up is the primary button and logging in a mere text button below its question, so the
   * two handlers must not be swapped.
   */
  onSignUp: Press
  onLogIn: Press
}

/** Welcomes whoever is not signed in. */
export const Start = ({ onSignUp, onLogIn }: Props) => (
  <div className={styles.page}>
    <div className={styles.picture}>
      <TimelinePicture />
    </div>
    <main className={styles.text}>
      <div className={styles.logo} role="img" aria-label="Quavella" />
      <h1 className={styles.title}>{t.user.start.makeMusicTogether}</h1>
      <p className={styles.subtitle}>{t.user.start.anytimeAnywhere}</p>
      <Button primary data-testid="signup-button" onPress={onSignUp}>
        {t.user.start.getStarted}
      </Button>
      <p className={styles.question}>{t.user.start.alreadyHaveAccount}</p>
      <AsyncTextButton className={styles.logIn} data-testid="login-button" onPress={onLogIn}>
        {t.user.login.logIn}
      </AsyncTextButton>
    </main>
  </div>
)
