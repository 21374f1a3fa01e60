import { t } from '../../i18n/strings.ts'
import { IconTextButton } from '../../ui/controls/IconTextButton.tsx'
import styles from './Collaboration.module.css'

/** For whoever makes the song alone. */
export const InviteButton = ({ onPress }: { onPress: () => void }) => (
  <IconTextButton
    icon="add"
    height={32}
    aria-label={t.studio.invite}
    data-testid="invite-button"
    onPress={onPress}
  >
    <span className={styles.invite}>{t.studio.invite}</span>
  </IconTextButton>
)
