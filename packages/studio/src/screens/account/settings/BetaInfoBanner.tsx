import { t } from '../../../i18n/strings.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import styles from './BetaInfoBanner.module.css'

/** Tells of the way back to the web experience. */
export const BetaInfoBanner = ({ onLearnMore }: { onLearnMore: Press }) => (
  <aside className={styles.banner} data-theme-set="forest">
    <p className={styles.text}>{t.user.settings.betaInfo}</p>
    <Button primary themeSet="inverted" onPress={onLearnMore}>
      {t.user.settings.learnMore}
    </Button>
  </aside>
)
