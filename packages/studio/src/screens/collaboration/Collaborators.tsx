/*
 * Shows the other people of a song as a pile of faces, with a round button for inviting more. Who
 * is present, who the user is and whether they may invite all come from the store, so the pile
 * sorts itself anew when somebody comes or goes. Presses are handed to `CollaborationActions`,
 * which opens the sheets.
 */
import { UserState } from '@quavella/acp/user/UserState'
import { t } from '../../i18n/strings.ts'
import { CollaboratorState, colorIndexOf, nameOf } from '../../song/collaboration/CollaboratorState.ts'
import { AvatarGroup } from '../../ui/avatar/AvatarGroup.tsx'
import { Pressable } from '../../ui/controls/Pressable.tsx'
import { RoundIconButton } from '../../ui/controls/RoundIconButton.tsx'
import { useSubState } from '../../ui/store/useSubState.ts'
import styles from './Collaboration.module.css'
import type { CollaborationActions } from './CollaborationActions.tsx'
import { InviteButton } from './InviteButton.tsx'
import { useIsPresent } from './useIsPresent.ts'

/** Who else makes the song, beside its title. */
export function Collaborators({ actions }: { actions: CollaborationActions }) {
  const user = useSubState(UserState, (state) => state.user)
  const state = useSubState(CollaboratorState)
  // Serves the sort as 1 or 0: if `one` is away and `other` is there, 1 - 0 is positive and
  // `other` moves ahead. Equals keep their order, as `toSorted` is stable.
  const isPresent = useIsPresent()
  // Few of them show: those who are there before those who are away.
  const others = state
    .getCollaboratorsExcept(user)
    .toSorted((one, other) => Number(isPresent(other)) - Number(isPresent(one)))
  const canInvite = state.canUserInvite(user)
  // Alone, one sees the button with text in place of the pile, or nothing at all without the right
  // to invite.
  if (others.length === 0) return canInvite && <InviteButton onPress={() => void actions.openInvite()} />
  return (
    <div className={styles.collaborators}>
      {canInvite && (
        <RoundIconButton
          icon="add"
          width={32}
          height={32}
          tooltip={t.collaborator.inviteCollaborators}
          onPress={() => void actions.openInvite()}
        />
      )}
      <Pressable
        aria-label={t.collaborator.openCollaborators}
        data-testid="avatar-pile-button"
        onPress={() => void actions.openCollaborators()}
      >
        <AvatarGroup
          people={others.map((other) => ({
            name: nameOf(other),
            isPresent: isPresent(other),
            colorIndex: colorIndexOf(other),
          }))}
        />
      </Pressable>
    </div>
  )
}
