/*
 * Draws a folder as a row that opens it when pressed, with renaming as the one action behind a
 * swipe. The menu's label contains the folder's name, so that the menus of several rows can be
 * told apart when read aloud. Both callbacks come without the folder, which the caller binds.
 */
import { t } from '../../../i18n/strings.ts'
import type { FolderSearchSkeleton } from '../../../song/projects/FoldersState.ts'
import { IconTile } from '../../../ui/lists/IconTile.tsx'
import { ListRow } from '../../../ui/lists/ListRow.tsx'
import { SwipeRow } from '../../../ui/lists/SwipeRow.tsx'

interface Props {
  folder: FolderSearchSkeleton
  onOpen: () => unknown
  onRename: () => void
}

export const FolderRow = ({ folder: { id, name }, onOpen, onRename }: Props) => (
  <SwipeRow
    actions={[{ label: t.organizer.rename, icon: 'name', themeSet: 'maroon', onPress: onRename }]}
    menuLabel={`${t.organizer.renameFolder}, ${name}`}
  >
    <ListRow
      data-testid={`folder_${id}`}
      aria-label={t.organizer.folderRowLabel({ name })}
      title={name}
      start={<IconTile icon="folderClosed" />}
      onPress={onOpen}
    />
  </SwipeRow>
)
