/*
 * Lists the folders a project can go to, with the one it is in checked, and a button for a new
 * folder above them. The folders come from the store, so the list follows it while the sheet is
 * open. The moving itself is done by the callbacks; what is decided here is when the sheet closes:
 * at once for an existing folder, but only after a success for a new one.
 */
import { t } from '../../../i18n/strings.ts'
import { FoldersState } from '../../../song/projects/FoldersState.ts'
import { askForFolderName } from '../../../song/projects/namePrompts.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import { SheetWithHeader } from '../../../ui/controls/SheetWithHeader.tsx'
import { IconTile } from '../../../ui/lists/IconTile.tsx'
import { ListRow } from '../../../ui/lists/ListRow.tsx'
import { useSubState } from '../../../ui/store/useSubState.ts'
import styles from './Folder.module.css'

interface Props {
  projectId: string
  isTablet: boolean
  onMove: (folderId: number) => Promise<unknown>
  /** Answers whether there is such a folder now. */
  onMoveToNew: (name: string) => Promise<boolean>
  onClose: () => void
}

/** Puts a project into another folder, or into a new one. */
export function FolderPicker({ projectId, isTablet, onMove, onMoveToNew, onClose }: Props) {
  const folders = useSubState(FoldersState)
  const current = folders.folderOf(projectId)
  // May be undefined. The first row then can't be pressed, and the test for an undefined current
  // keeps it unchecked, as two undefined values would otherwise count as equal.
  const { defaultFolder } = folders

  async function move(folderId: number) {
    // Choosing the folder the project is already in does nothing and leaves the sheet open.
    if (folderId === current?.id) return
    // Closes without waiting for the move, so a failure has to be told by whoever passed onMove.
    onClose()
    await onMove(folderId)
  }
  const create = () =>
    askForFolderName(isTablet, async (name) => {
      const isCreated = await onMoveToNew(name)
      if (isCreated) onClose()
      // The name prompt gets the answer too. On false the picker stays open beneath it.
      return isCreated
    })

  return (
    <SheetWithHeader title={t.organizer.moveToFolder} onClose={onClose}>
      <div className={styles.newFolder}>
        <Button onPress={create}>{t.organizer.newFolder}</Button>
      </div>
      <div className={styles.choices} role="radiogroup" aria-label={t.organizer.moveToFolder}>
        <ListRow
          title={t.organizer.myProjects}
          checked={current !== undefined && current === defaultFolder}
          onPress={defaultFolder && (() => move(defaultFolder.id))}
        />
        {folders.foldersExceptDefault.map(({ id, name }) => (
          <ListRow
            key={id}
            start={<IconTile icon="folderClosed" />}
            title={name}
            checked={id === current?.id}
            onPress={() => move(id)}
          />
        ))}
      </div>
    </SheetWithHeader>
  )
}
