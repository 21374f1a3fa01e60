/*
 * Lays out a sheet that names the inviter and the song, with buttons to decline, accept or close.
 * It acts on nothing itself: each button calls one callback, and the caller does the work and
 * takes the sheet away. The title finds its own text direction, because a song may be named in a
 * right-to-left script.
 */
import { t } from '../../../i18n/strings.ts'
import type { Invite } from '../../../song/collaboration/InviteService.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { SplitViewCloseButton } from '../../../ui/controls/SplitViewCloseButton.tsx'
import { useModalTitleId } from '../../../ui/controls/useModalTitleId.ts'
import styles from './Invites.module.css'

interface Props {
  invite: Invite
  onAccept: () => void
  onDecline: () => void
  /**
   * Kept apart from onDecline, so that closing the sheet gives no answer.
   */
  onClose: () => void
}

/** Asks whether to take part in somebody's song. */
export const InviteAction = ({ invite: { inviter, project }, onAccept, onDecline, onClose }: Props) => (
  <div className={styles.sheet}>
    <SplitViewCloseButton onPress={onClose} />
    <div id={useModalTitleId()} className={styles.invitation}>
      <p className={styles.inviter}>{t.organizer.invitedBy(inviter)}</p>
      <h2 className={styles.project} dir="auto">
        {project.title}
      </h2>
    </div>
    <div className={styles.choices}>
      <Button onPress={onDecline}>{t.organizer.decline}</Button>
      <Button primary onPress={onAccept}>
        {t.organizer.accept}
      </Button>
    </div>
  </div>
)
