/*
 * Fills SwitchFrame with the page for leaving the native studio: a title, two buttons and three
 * rows of information. It keeps no state and decides nothing, since each press goes straight to a
 * handler from the props.
 */
import { t } from '../../../i18n/strings.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import { TextLink } from '../account_page/TextLink.tsx'
import { InfoRow } from './InfoRow.tsx'
import styles from './SwitchFrame.module.css'
import { SwitchFrame } from './SwitchFrame.tsx'

interface Props {
  /**
   * Belongs to the primary button; leaving has the plain one below it.
   */
  onFeedback: Press
  onLeave: Press
  /**
   * Runs from a link within the Discord row, around the words that the translation hands over.
   */
  onCommunity: Press
  /**
   * Passed on to the frame, which draws the close button.
   */
  onClose: Press
}

/** Tells of the native studio, and lets somebody leave it for the website. */
export const NativeLeave = ({ onFeedback, onLeave, onCommunity, onClose }: Props) => (
  <SwitchFrame onClose={onClose}>
    <h1 className={styles.title}>{t.app.leaveTitle}</h1>
    <div className={styles.buttons}>
      <Button primary data-testid="feedback_button" onPress={onFeedback}>
        {t.app.sendFeedback}
      </Button>
      <Button data-testid="leave_button" onPress={onLeave}>
        {t.app.leave}
      </Button>
    </div>
    <div className={styles.rows}>
      <InfoRow icon="award">{t.app.leaveCurrentlyUsing}</InfoRow>
      <InfoRow icon="heartInactive">
        {t.app.leaveDiscord({ discord: (words) => <TextLink onPress={onCommunity}>{words}</TextLink> })}
      </InfoRow>
      <InfoRow icon="repeat">{t.app.leaveKeepInMind}</InfoRow>
    </div>
  </SwitchFrame>
)
