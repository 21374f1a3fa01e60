/*
 * Shows a banner with a way back to users whose account was created before a fixed day. An effect
 * asks userService for the current user after the first render, so nothing is drawn until that
 * answer has come. A press logs the event, opens the feedback page and then switches the studio.
 */
import { ignored } from '@quavella/qutils/promises'
import { useEffect, useState } from 'react'
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { tellFailure } from '../../../ui/error_reporting/tellFailure.ts'
import { useRouter } from '../../../ui/router/useRouter.ts'
import styles from './Home.module.css'

/** Whoever signed up later has never known another app. */
const cutOff = new Date(2025, 9, 27)

/** Offers those who knew the app before to go back to it, after they said why. */
export function OptOutBanner({
  snackBarService,
  studioToggleService,
  trackingService,
  userService,
}: Named<'SnackBarService' | 'StudioToggleService' | 'TrackingService' | 'UserService'>) {
  const { push } = useRouter()
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    const show = async () => {
      const { created } = (await userService.currentUser()) ?? {}
      // Without a user, or without a creation date, the banner stays hidden. Months count from
      // zero in cutOff, so its 9 means October.
      setShown(created !== undefined && created < cutOff)
    }
    void ignored(show())
  }, [userService])
  if (!isShown) return null

  async function leave() {
    trackingService.logEvent('mobile-native-beta-opt-out-banner', { action: 'leave' })
    // The switch must come last: it starts only when this push has resolved, and not at all if the
    // push rejects.
    await push('/external_web_view', { page: 'nativeLeaveFeedback' })
    await tellFailure(snackBarService, studioToggleService.toggle)
  }

  return (
    <div className={styles.banner}>
      <p className={styles.news}>{t.organizer.newVersionBanner}</p>
      <Button data-testid="switch-back-button" onPress={leave}>
        {t.organizer.switchBack}
      </Button>
    </div>
  )
}
