/*
 * Shows the search field, the tags and one long list, in which recommended loops come before the
 * results. The lists are turned into rows with keys and heights, which LongList needs to place
 * them; loops are drawn by the caller, and the few other rows here. Rows are built from a deferred
 * copy of the lists, so typing stays quick while a long list is drawn again. The component keeps
 * no state of its own about what is found or selected.
 */
import { collect } from '@quavella/qutils/iterables'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { type ReactNode, type Ref, useCallback, useDeferredValue, useMemo } from 'react'
import { t } from '../../i18n/strings.ts'
import { SearchInput } from '../../ui/controls/SearchInput.tsx'
import { EmptyState } from '../../ui/lists/EmptyState.tsx'
import { type KeptRow, LongList } from '../../ui/long_list/LongList.tsx'
import { textScale } from '../../ui/themes/textScale.ts'
import { OnboardingKeys } from '../loop_onboarding/OnboardingKeys.ts'
import styles from './LoopBrowser.module.css'
import { LoopTags } from './LoopTags.tsx'

interface LoopLists {
  /** None until they have been looked for. */
  readonly results: readonly Loop1[] | undefined
  /** Shown above the results. */
  readonly recommendations: readonly Loop1[]
}

interface Row {
  /**
   * Unique in the whole list. For rows without a loop it is also the name of their class and their
   * test id.
   */
  readonly key: string
  /** In pixels, where it is no loop. */
  readonly height?: number
  readonly loop?: Loop1
}

const header: Row = { key: 'topPicks', height: 11 + 17 * textScale }
const separator: Row = { key: 'recommendedSeparator', height: 9 }
/**
 * Has no height of its own, so it takes up as much room as a loop.
 */
const endOfList: Row = { key: 'endOfList' }

/**
 * Results that are still to come count as none here, so recommendations can already show.
 */
function rowsOf({ results = [], recommendations }: LoopLists): readonly Row[] {
  // The prefix keeps keys apart when a loop is both recommended and found: recommended_7 and
  // loop_7.
  const rowsFor = (prefix: string, loops: readonly Loop1[]) =>
    loops.map((loop): Row => ({ key: `${prefix}_${loop.id}`, loop }))
  const picks =
    recommendations.length > 0 ? [header, ...rowsFor('recommended', recommendations), separator] : []
  return [...picks, ...rowsFor('loop', results), endOfList]
}

interface Props {
  lists: LoopLists
  searchQuery: string
  selectedTagNames: readonly string[]
  isTablet: boolean
  onSearch: (text: string) => void
  onToggleTag: (key: string) => void
  onLookAt: (loops: readonly Loop1[]) => void
  /**
   * The key is that of the row and not the loop's id.
   */
  renderLoop: (loop: Loop1, key: string) => ReactNode
  listRef: Ref<HTMLDivElement>
  tagsRef: Ref<HTMLDivElement>
  kept: KeptRow | undefined
}

const keyOf = ({ key }: Row) => key

export function LoopBrowser({
  lists,
  searchQuery,
  selectedTagNames,
  isTablet,
  onSearch,
  onToggleTag,
  onLookAt,
  renderLoop,
  listRef,
  tagsRef,
  kept,
}: Props) {
  // What somebody types shows before what it finds.
  const found = useDeferredValue(lists)
  const rows = useMemo(() => rowsOf(found), [found])
  // At a text scale of 1 a loop is 56 pixels high, or 64 on a tablet.
  const heightOf = useCallback(
    ({ height = (isTablet ? 24 : 16) + 40 * textScale }: Row) => height,
    [isTablet],
  )
  // Only an empty list means that nothing was found. Undefined, while results are awaited, also
  // passes this check and keeps the list in place.
  const hasFound = found.results?.length !== 0
  return (
    <div className={styles.browser}>
      <div className={styles.search}>
        <SearchInput
          hintText={t.contributor.searchLoops}
          initialText={searchQuery}
          onChange={onSearch}
          data-testid="searchLoops"
        />
      </div>
      <LoopTags selectedTagNames={selectedTagNames} onToggle={onToggleTag} ref={tagsRef} />
      <div className={styles.loops}>
        {hasFound ? (
          <LongList
            items={rows}
            keyOf={keyOf}
            heightOf={heightOf}
            kept={kept}
            onRest={(visible) => onLookAt(collect(visible, ({ loop }) => loop))}
            className={styles.list}
            ref={listRef}
          >
            {({ key, loop }) => {
              if (loop) return renderLoop(loop, key)
              return (
                <div className={styles[key]} data-testid={key}>
                  {key === header.key && t.contributor.topPicks}
                </div>
              )
            }}
          </LongList>
        ) : (
          <EmptyState title={t.common.nothingFound} />
        )}
        <div ref={OnboardingKeys.topPreviewButton} className={styles.topPreviewButton} />
      </div>
    </div>
  )
}
