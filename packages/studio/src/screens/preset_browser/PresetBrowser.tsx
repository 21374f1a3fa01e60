/*
 * Shows groups of sounds as one long list below a bar of tabs, and keeps the two in step.
 * Scrolling the list selects the tab of the group at its top, while a tapped tab scrolls the list
 * to its group. Until the user touches the list, it is put back at the track's sound whenever its
 * height changes. Two flags in refs decide which side leads, so that changing them causes no
 * render.
 */
import type { Preset } from '@quavella/qproject/presets/Preset'
import { collect } from '@quavella/qutils/iterables'
import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { t } from '../../i18n/strings.ts'
import type { PresetGroup } from '../../song/presets/searchPresets.ts'
import type { PreviewState } from '../../song/previews/Previews.ts'
import { scrollTo } from '../../ui/controls/scroll_utils.ts'
import { EmptyState } from '../../ui/lists/EmptyState.tsx'
import { LongList } from '../../ui/long_list/LongList.tsx'
import { CategoryTabs } from './CategoryTabs.tsx'
import styles from './PresetBrowser.module.css'
import { type PresetActions, PresetItem } from './PresetItem.tsx'
import { groupAt, type PresetRow, placeOfPreset, placesOf, toPresetRows } from './presetRows.ts'

interface Props {
  /** The scrolling element. */
  list: RefObject<HTMLDivElement | null>
  groups: readonly PresetGroup[]
  /** The track's own. The list opens there. */
  applied: Preset | undefined
  previewed: { readonly item: Preset | undefined; readonly state: PreviewState }
  actions: PresetActions
  onDone: () => void
  /** Comes with the presets in view when the list rests. */
  onLookAt: (presets: readonly Preset[]) => void
}

const heightOf = ({ height }: PresetRow) => height
const keyOf = ({ key }: PresetRow) => key

/** Sounds by their kinds, with tabs that follow the list and lead through it. */
export function PresetBrowser({ list, groups, applied, previewed, actions, onDone, onLookAt }: Props) {
  /** Until the user moves the list, or looks for something else. */
  const isOpening = useRef(true)
  // True while the list glides to a tapped tab; the kinds it passes on the way would otherwise be
  // selected one after the other.
  const isLed = useRef(false)
  // The room without the bottom padding, and 0 until the first measurement. The rows depend on it,
  // so a new height builds them again.
  const [listHeight, setListHeight] = useState(0)
  const [selected, setSelected] = useState<string>()
  const names = useMemo(() => groups.map(({ name }) => name), [groups])
  const rows = useMemo(() => toPresetRows(groups, listHeight), [groups, listHeight])
  // The groups of the first render, kept for comparison: a different array means that another
  // category or a search is shown, which ends the opening.
  const [firstGroups] = useState(groups)
  const [start] = useState(() => (applied ? placeOfPreset(groups, applied) : 0))
  const hasList = groups.length > 0

  // The scroll listener stays attached while groups change, so this has to be an effect event to
  // see the current ones.
  const follow = useEffectEvent(() => {
    if (!isLed.current && list.current) setSelected(groupAt(groups, list.current.scrollTop))
  })
  useLayoutEffect(() => {
    const element = list.current
    // With no groups there is no list element. The effect depends on hasList so that it attaches
    // once the first results appear.
    if (!hasList || !element) return
    const measure = () =>
      setListHeight(element.clientHeight - Number.parseFloat(getComputedStyle(element).paddingBottom))
    const size = new ResizeObserver(measure)
    size.observe(element)
    // The observer reports only later; measuring here sets the height before the first paint.
    measure()
    const listeners = new AbortController()
    const options = { passive: true, signal: listeners.signal }
    const take = () => {
      isOpening.current = false
    }
    element.addEventListener('scroll', follow, options)
    // Scroll events can't tell the user from the code, as setting scrollTop fires them too, so
    // only real input ends the opening.
    for (const touch of ['pointerdown', 'wheel', 'keydown']) element.addEventListener(touch, take, options)
    return () => {
      size.disconnect()
      listeners.abort()
    }
  }, [hasList])
  /** While the panel still grows, the place of the preset may be out of reach. */
  const openAtPreset = useEffectEvent(() => {
    if (groups !== firstGroups) isOpening.current = false
    if (isOpening.current && applied && list.current) list.current.scrollTop = placeOfPreset(groups, applied)
  })
  useEffect(() => {
    // Goes first, so that the tab is then chosen from the corrected position.
    openAtPreset()
    follow()
  }, [groups, listHeight])

  async function select(name: string) {
    setSelected(name)
    isOpening.current = false
    isLed.current = true
    // A name that is no longer among the groups leads to the top.
    const place = placesOf(groups)[names.indexOf(name)] ?? 0
    await scrollTo(list.current as HTMLDivElement, place)
    isLed.current = false
  }

  if (!hasList) return <EmptyState title={t.common.nothingFound} />
  return (
    <div className={styles.browser}>
      <CategoryTabs names={names} selected={selected} onSelect={(name) => void select(name)} />
      <LongList
        ref={list}
        className={styles.list}
        items={rows}
        heightOf={heightOf}
        keyOf={keyOf}
        start={start}
        onRest={(visible) => onLookAt(collect(visible, ({ preset }) => preset))}
      >
        {({ title, preset }) =>
          preset ? (
            <PresetItem
              preset={preset}
              isApplied={preset.id === applied?.id}
              previewState={preset.id === previewed.item?.id ? previewed.state : 'notPlaying'}
              actions={actions}
              onDone={preset.id === applied?.id ? onDone : undefined}
            />
          ) : (
            title !== undefined && <div className={styles.group}>{title}</div>
          )
        }
      </LongList>
    </div>
  )
}
