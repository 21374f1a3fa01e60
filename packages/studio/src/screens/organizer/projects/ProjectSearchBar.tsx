/*
 * Shows the title of a list with its buttons, or a search field in their place. Whether the field
 * is open is kept here, but the query is only passed up through `onSearch`, so closing the field
 * has to clear it there as well.
 */
import type { FolderSortMode } from '@quavella/qv_api_client/contract/projects'
import { useState } from 'react'
import { t } from '../../../i18n/strings.ts'
import { AsyncTextButton } from '../../../ui/controls/AsyncTextButton.tsx'
import { IconButton } from '../../../ui/controls/IconButton.tsx'
import { SearchInput } from '../../../ui/controls/SearchInput.tsx'
import { MenuButton } from '../../../ui/menu/Menu.tsx'
import { MenuChoices } from '../../../ui/menu/MenuItem.tsx'
import styles from './Projects.module.css'
import { sortModes } from './projectOrder.ts'

interface Props {
  title: string
  /**
   * Without it there is no back button, and the title takes the style of the home screen.
   */
  onBack?: (() => void) | undefined
  /** None when nobody searches any more. */
  onSearch: (query: string | undefined) => void
  /**
   * The sort menu needs both this and `onSortMode`; with either one missing it isn't rendered.
   */
  sortMode?: FolderSortMode | undefined
  onSortMode?: ((mode: FolderSortMode) => void) | undefined
}

/**
 * Functions, so that the texts are looked up when the menu renders and not when the module loads.
 * The type demands an entry for each mode.
 */
const texts: Readonly<Record<FolderSortMode, () => string>> = {
  newest: () => t.organizer.sortMode.lastUpdated,
  oldest: () => t.organizer.sortMode.oldestUpdated,
  created: () => t.organizer.sortMode.lastCreated,
  title: () => t.organizer.sortMode.title,
  user: () => t.organizer.sortMode.user,
}

export function ProjectSearchBar({ title, onBack, onSearch, sortMode, onSortMode }: Props) {
  const [isOpen, setOpen] = useState(false)
  // The session compares the query with names in lower case, so it is trimmed and lowered before
  // it goes up: " My Song " becomes "my song", and mere blanks count as no search.
  if (isOpen) {
    return (
      <div className={styles.search} data-testid="project-search-bar">
        <div className={styles.searchField}>
          <SearchInput
            autoFocus
            hintText={t.organizer.searchForProjects}
            data-testid="project-search-bar-expanded-search-input"
            onChange={(text) => onSearch(text.trim().toLowerCase() || undefined)}
          />
        </div>
        <AsyncTextButton
          minimumDuration={0}
          onPress={() => {
            // Without this the list would stay filtered after the field, and the text in it, are
            // gone.
            onSearch(undefined)
            setOpen(false)
          }}
        >
          {t.organizer.cancel}
        </AsyncTextButton>
      </div>
    )
  }
  return (
    <div className={styles.search} data-testid="project-search-bar">
      {onBack && <IconButton icon="chevronLeft" aria-label={t.organizer.goBack} onPress={onBack} />}
      <h1 className={onBack ? styles.folderTitle : styles.homeTitle} dir="auto">
        {title}
      </h1>
      {sortMode && onSortMode && (
        <MenuButton
          icon="menuDots"
          aria-label={t.organizer.sort}
          data-testid="project-search-bar-collapsed-sort-button"
        >
          <MenuChoices
            value={sortMode}
            onChange={onSortMode}
            items={sortModes.map((value) => ({ value, text: texts[value]() }))}
          />
        </MenuButton>
      )}
      <IconButton
        icon="search"
        aria-label={t.organizer.search}
        data-testid="project-search-bar-collapsed-search-button"
        onPress={() => setOpen(true)}
      />
    </div>
  )
}
