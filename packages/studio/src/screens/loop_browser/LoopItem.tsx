/*
 * Renders one row for a loop: a pressable that toggles the preview, an icon for the preview's
 * state, the name, and the controls that suit that state. The row keeps no state of its own;
 * everything comes in through props, and presses go out through actions. A playing row offers the
 * favourite and add buttons, while a resting one shows its heart if it is a favourite, or else its
 * tags on a tablet. The row is memoized, so it is spared a render only if callers pass the same
 * actions object and the same array of tag names.
 */
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { memo } from 'react'
import { t } from '../../i18n/strings.ts'
import { loopTags } from '../../song/loops/loopTags.ts'
import type { PreviewState } from '../../song/previews/Previews.ts'
import { IconButton } from '../../ui/controls/IconButton.tsx'
import { LoadIndicator } from '../../ui/controls/LoadIndicator.tsx'
import { Pressable } from '../../ui/controls/Pressable.tsx'
import { TamaroIcon } from '../../ui/themes/TamaroIcon.tsx'
import { OnboardingKeys } from '../loop_onboarding/OnboardingKeys.ts'
import { RowAction } from '../studio_session/RowAction.tsx'
import styles from './LoopBrowser.module.css'

/** Each of them stays the same function. The row that one is taken in stays in its place. */
export interface LoopActions {
  readonly togglePreview: (loop: Loop1) => void
  /**
   * row is the rowKey of the pressed row.
   */
  readonly add: (loop: Loop1, row: string) => void
  /**
   * isFavourite is what the loop shall become, the opposite of what the row shows.
   */
  readonly toggleFavourite: (isFavourite: boolean, loop: Loop1) => void
  /**
   * row is given when the tag was pressed within a row.
   */
  readonly toggleTag: (key: string, row?: string) => void
}

interface Props {
  loop: Loop1
  /** That of the row among all rows. */
  rowKey: string
  preview: PreviewState
  isFavourite: boolean
  /** On its way into the song. */
  isAdding: boolean
  /** Only tablets have room for the loop's tags. */
  isTablet: boolean
  selectedTagNames: readonly string[]
  actions: LoopActions
}

/** A loop to hear, and while it sounds to add. */
export const LoopItem = memo((props: Props) => {
  const { loop, rowKey, preview, isFavourite, isTablet, actions } = props
  // Loading doesn't count as playing: the row shows the indicator then, and the add button waits
  // until the loop is heard.
  const isPlaying = preview === 'playing'
  return (
    <div className={styles.item} data-playing={isPlaying || undefined} data-testid={rowKey}>
      <Pressable
        className={styles.press}
        aria-label={loop.name}
        aria-pressed={isPlaying}
        data-testid={`play_${loop.id}`}
        onPress={() => actions.togglePreview(loop)}
      />
      <span className={styles.state}>
        {preview === 'loading' ? (
          <LoadIndicator strokeWidth={3} color="var(--text-base)" backgroundColor="transparent" />
        ) : (
          <TamaroIcon icon={isPlaying ? 'pause' : 'play'} width={12} />
        )}
      </span>
      <TamaroIcon icon={loop.type === 'audio' ? 'audio' : 'music'} width={12} token="textSubdued" />
      <span className={styles.name} data-testid={loop.id}>
        {loop.name}
      </span>
      {(isPlaying || isFavourite) && <FavouriteButton {...props} />}
      {isPlaying && <AddButton {...props} />}
      {isTablet && !isPlaying && !isFavourite && <Tags {...props} />}
    </div>
  )
})

const FavouriteButton = ({ loop, isFavourite, actions }: Props) => (
  <IconButton
    icon={isFavourite ? 'heart' : 'heartInactive'}
    iconWidth={20}
    aria-label={t.contributor.favourite}
    aria-pressed={isFavourite}
    data-testid={`favourite-loop-${loop.id}-button`}
    onPress={() => actions.toggleFavourite(!isFavourite, loop)}
  />
)

/**
 * While the loop is on its way into the song there is no handler, so a second press has nothing to
 * call.
 */
const AddButton = ({ loop, rowKey, isAdding, actions }: Props) => (
  <div ref={OnboardingKeys.addLoopButton}>
    <RowAction
      icon="add"
      disabledToken="decorativeSubdued"
      tooltip={t.contributor.addLoop}
      data-testid={`add-loop-${loop.id}-button`}
      onPress={isAdding ? undefined : () => actions.add(loop, rowKey)}
    />
  </div>
)

/**
 * Sorted once, when the module loads. filter() makes a new array, so sort() leaves loopTags in the
 * order that the pills are shown in. Tags with a matches of their own are left out, as rows look
 * for keys in loop.tags. Keys are taken to be distinct: the comparison has no answer for equal
 * ones.
 */
const tagsByKey = loopTags.filter(({ matches }) => !matches).sort((a, b) => (a.key < b.key ? -1 : 1))

/**
 * Goes through tagsByKey rather than loop.tags, so that tags stand in the same order in every row,
 * and a tag that loopTags doesn't know isn't shown.
 */
const Tags = ({ loop, rowKey, selectedTagNames, actions }: Props) =>
  tagsByKey
    .filter(({ key }) => loop.tags.includes(key))
    .map(({ key, label }) => {
      const isSelected = selectedTagNames.includes(key)
      return (
        <Pressable
          key={key}
          className={styles.tag}
          aria-pressed={isSelected}
          onPress={() => actions.toggleTag(key, rowKey)}
        >
          <span data-theme-set={isSelected ? 'inverted' : undefined}>{label}</span>
        </Pressable>
      )
    })
