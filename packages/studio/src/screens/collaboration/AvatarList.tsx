/*
 * Draws a sheet with a row for everybody in `CollaboratorState`, in the order in which the store
 * holds them. Both hooks listen to the store, so the rows and the marks of presence follow it
 * while the sheet is open. It needs a `StoreContext` above it, which `CollaborationActions` puts
 * around the sheets that it opens.
 */
import { t } from '../../i18n/strings.ts'
import { CollaboratorState, colorIndexOf, keyOf, nameOf } from '../../song/collaboration/CollaboratorState.ts'
import { Avatar } from '../../ui/avatar/Avatar.tsx'
import { ScrollIndicator } from '../../ui/controls/ScrollIndicator.tsx'
import { SheetWithHeader } from '../../ui/controls/SheetWithHeader.tsx'
import { ListRow } from '../../ui/lists/ListRow.tsx'
import { useSubState } from '../../ui/store/useSubState.ts'
import styles from './Collaboration.module.css'
import { useIsPresent } from './useIsPresent.ts'

/** Everybody who makes the song, and who is invited to. */
export function AvatarList({ onClose }: { onClose: () => void }) {
  // Nobody is taken out here, while `Collaborators` leaves the user out of the pile beside the
  // title.
  const collaborators = useSubState(CollaboratorState, (state) => state.collaborators)
  const isPresent = useIsPresent()
  return (
    <SheetWithHeader title={t.collaborator.collaborators} onClose={onClose}>
      <ScrollIndicator
        axis="vertical"
        fadeLength={30}
        color="var(--background-elevated-base)"
        className={styles.list}
      >
        {collaborators.map((collaborator) => (
          <ListRow
            key={keyOf(collaborator)}
            data-testid={`avatar_${keyOf(collaborator)}`}
            start={
              <Avatar
                name={nameOf(collaborator)}
                isPresent={isPresent(collaborator)}
                colorIndex={colorIndexOf(collaborator)}
              />
            }
            title={nameOf(collaborator)}
          />
        ))}
      </ScrollIndicator>
    </SheetWithHeader>
  )
}
