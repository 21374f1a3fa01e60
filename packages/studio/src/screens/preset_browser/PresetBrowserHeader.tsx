/*
 * Fades between two headers: one with a close button, a category menu and a search button, and one
 * with a search field and a cancel button. It holds no state of its own; the parent decides which
 * is shown and receives every choice and text through callbacks.
 */
import { t } from '../../i18n/strings.ts'
import { type PresetTopCategory, presetTopCategories } from '../../song/presets/PresetTopCategory.ts'
import { AnimatedStackFade } from '../../ui/controls/AnimatedStackFade.tsx'
import { AsyncTextButton } from '../../ui/controls/AsyncTextButton.tsx'
import { IconButton } from '../../ui/controls/IconButton.tsx'
import { SearchInput } from '../../ui/controls/SearchInput.tsx'
import { SplitViewCloseButton } from '../../ui/controls/SplitViewCloseButton.tsx'
import { MenuButton } from '../../ui/menu/Menu.tsx'
import { MenuChoices } from '../../ui/menu/MenuItem.tsx'
import styles from './PresetBrowser.module.css'

interface Props {
  /**
   * Has to be one of the objects in presetTopCategories, as it is compared by identity below.
   */
  topCategory: PresetTopCategory
  /** Those that suit the track. */
  topCategories: readonly PresetTopCategory[]
  onTopCategory: (category: PresetTopCategory) => void
  /**
   * Chooses the side of the fade; the parent has to flip it after onSearch and onCancel, or
   * nothing changes.
   */
  isSearching: boolean
  /** What the search begins with. */
  query: string
  /**
   * May still be called with the last letters after onCancel, so a handler must not take a call as
   * proof that the search is on.
   */
  onQuery: (text: string) => void
  onSearch: () => void
  /**
   * Ends the search without a word about the text; whether that is kept is up to the parent.
   */
  onCancel: () => void
  onClose: () => void
}

/** The top of the preset browser: the kinds of sounds to choose from, or a search among all that suit the track. */
export const PresetBrowserHeader = ({ isSearching, query, onQuery, onCancel, ...rest }: Props) => (
  <AnimatedStackFade
    state={isSearching ? 'showSecond' : 'showFirst'}
    first={<Kinds {...rest} />}
    second={
      <div className={styles.search}>
        <SearchInput
          autoFocus
          hintText={t.contributor.searchPresets}
          initialText={query}
          data-testid="search-presets-query"
          onChange={onQuery}
        />
        <AsyncTextButton className={styles.cancel} minimumDuration={0} onPress={onCancel}>
          {t.contributor.cancel}
        </AsyncTextButton>
      </div>
    }
  />
)

/**
 * Exactly the props that remain once the four for the search field are taken out above, so the
 * rest can be spread.
 */
type KindsProps = Pick<Props, 'topCategory' | 'topCategories' | 'onTopCategory' | 'onSearch' | 'onClose'>

/**
 * Drums get no category menu, only search and close. For other categories the menu's button
 * carries the icon and name of the current one.
 */
const Kinds = ({ topCategory, topCategories, onTopCategory, onSearch, onClose }: KindsProps) => (
  <div className={styles.header}>
    <SplitViewCloseButton onPress={onClose} />
    <div>
      {topCategory !== presetTopCategories.drums && (
        <MenuButton
          icon={topCategory.icon}
          aria-label={topCategory.name}
          data-testid="instrument-menu-button"
          className={styles.headerButton}
        >
          <MenuChoices
            value={topCategory}
            onChange={onTopCategory}
            items={topCategories.map((value) => ({ value, text: value.name, icon: value.icon }))}
          />
        </MenuButton>
      )}
      <IconButton
        icon="search"
        aria-label={t.contributor.searchPresets}
        data-testid="search-presets-button"
        className={styles.headerButton}
        onPress={onSearch}
      />
    </div>
  </div>
)
