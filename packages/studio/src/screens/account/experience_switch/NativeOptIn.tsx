/*
 * Fills SwitchFrame with the invitation, which can be accepted in one way and turned down in two.
 * It keeps no state; the parent's handlers do the work.
 */
import { t } from '../../../i18n/strings.ts'
import { AsyncTextButton } from '../../../ui/controls/AsyncTextButton.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import styles from './SwitchFrame.module.css'
import { SwitchFrame } from './SwitchFrame.tsx'

interface Props {
  onJoin: Press
  /**
   * Serves both the frame's close button and the one for "not interested", so the parent can't
   * tell which was pressed.
   */
  onClose: Press
}

/** Invites somebody who works with the website to the native studio. */
export const NativeOptIn = ({ onJoin, onClose }: Props) => (
  <SwitchFrame onClose={onClose}>
    <h1 className={styles.title}>{t.app.optInTitle}</h1>
    <Button primary data-testid="join_button" onPress={onJoin}>
      {t.app.join}
    </Button>
    <p className={styles.text}>{t.app.optInMessage}</p>
    <AsyncTextButton data-testid="not_interested_button" onPress={onClose}>
      {t.app.notInterested}
    </AsyncTextButton>
  </SwitchFrame>
)
