/*
 * Shows an invitation with one button; whether it appears and where the button leads is up to the
 * parent.
 */
import { t } from '../../i18n/strings.ts'
import { Button } from '../../ui/controls/Button.tsx'
import type { Press } from '../../ui/controls/usePreventDoublePress.ts'
import styles from './NativeOptInBanner.module.css'

export const NativeOptInBanner = ({ onTryNow }: { onTryNow: Press }) => (
  <aside className={styles.banner} data-theme-set="contrastingBase">
    <p className={styles.text}>{t.app.bannerTitle}</p>
    <Button primary onPress={onTryNow}>
      {t.app.tryNow}
    </Button>
  </aside>
)
