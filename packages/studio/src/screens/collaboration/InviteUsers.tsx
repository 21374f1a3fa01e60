/*
 * Draws the sheet for inviting: a strip of people to tap, and below it a row that shares a link.
 * The people come from the store, while the inviting and sharing are done by the callbacks, whose
 * promises go back to the controls that were pressed. Nothing here closes the sheet after an
 * invite, so several people can be invited one after the other.
 */
import type { User1 } from '@quavella/qv_api_client/users/User1'
import { t } from '../../i18n/strings.ts'
import { CollaboratorState } from '../../song/collaboration/CollaboratorState.ts'
import { Avatar } from '../../ui/avatar/Avatar.tsx'
import { AsyncButton } from '../../ui/controls/AsyncButton.tsx'
import { ScrollIndicator } from '../../ui/controls/ScrollIndicator.tsx'
import { SheetWithHeader } from '../../ui/controls/SheetWithHeader.tsx'
import { IconTile } from '../../ui/lists/IconTile.tsx'
import { ListRow } from '../../ui/lists/ListRow.tsx'
import { useSubState } from '../../ui/store/useSubState.ts'
import styles from './Collaboration.module.css'

interface Props {
  onClose: () => void
  /**
   * What the promise resolves to is not looked at; it is returned to `AsyncButton`, which thus can
   * tell when the invite is done.
   */
  onInvite: (user: User1) => Promise<unknown>
  onShareLink: () => Promise<unknown>
}

/** Brings others into the song: people one knows with one tap, everybody else by a link. */
export function InviteUsers({ onClose, onInvite, onShareLink }: Props) {
  // With nobody to offer, the strip is left out and the link remains. An empty full name gives way
  // to the username, both for the label and for the avatar.
  const people = useSubState(CollaboratorState, (state) => state.invitableRecentCollaborators)
  return (
    <SheetWithHeader title={t.collaborator.inviteCollaborators} onClose={onClose}>
      {people.length > 0 && (
        <ScrollIndicator
          axis="horizontal"
          fadeLength={30}
          color="var(--background-elevated-base)"
          className={styles.people}
        >
          <div className={styles.strip}>
            {people.map((user) => (
              <AsyncButton
                key={user.id}
                className={styles.person}
                aria-label={user.fullName || user.username}
                onPress={() => onInvite(user)}
              >
                <Avatar name={user.fullName || user.username} colorIndex={user.id} />
                <span className={styles.shortName}>{user.shortName}</span>
              </AsyncButton>
            ))}
          </div>
        </ScrollIndicator>
      )}
      <div className={styles.rows}>
        <ListRow
          start={<IconTile icon="link" />}
          title={t.collaborator.shareCollaborationLink}
          subtitle={t.collaborator.shareCollaborationLinkSubtitle}
          onPress={onShareLink}
        />
      </div>
    </SheetWithHeader>
  )
}
