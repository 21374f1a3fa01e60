import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { Track } from '@quavella/qproject/tracks/Track'
import { type CSSProperties, type KeyboardEvent, memo, type RefObject, useLayoutEffect, useRef } from 'react'
import { t } from '../../../i18n/strings.ts'
import { isOfSong } from '../../../song/loops/previewTrack.ts'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { StudioState } from '../../../song/workspace/StudioState.ts'
import { useSubState } from '../../../ui/store/useSubState.ts'
import { TamaroIcon } from '../../../ui/themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../../../ui/themes/TamaroIconName.ts'
import { RegionList } from './RegionList.tsx'
import styles from './Timeline.module.css'
import type { Timeline } from './Timeline.ts'
import type { TimelineActions } from './TimelineActions.ts'
import { isSilent, rowHeight, type TrackRow, tracksInOrder } from './trackRows.ts'
import { useFrames } from './useFrames.ts'

interface Props {
  timeline: Timeline
  /** None while nobody knows it. */
  iconOf: (track: Track) => TamaroIconName | undefined
  actions: TimelineActions
}

/** The names of the tracks, at the left edge. Fingers go through them to what lies below. */
export function TrackHeaders({ timeline, iconOf, actions }: Props) {
  // What the tracks hold is no reason to render: it is another with every note that is played.
  const tracks = useSubState(ProjectState, ({ project }) =>
    tracksInOrder(project)
      .filter(isOfSong)
      .map(
        (track) =>
          [track.id, track.name, iconOf(track), isSilent(track), track.mixerChannelState.soloed] as const,
      ),
  )
  const selectedTrackId = useSubState(CompositionAreaState, (area) => area.selectedTrackId)
  const list = useRef<HTMLUListElement>(null)
  usePlaces(list, timeline, tracks)
  useReturningFocus(list, timeline, selectedTrackId)

  function bringInSight({ key, target }: KeyboardEvent) {
    const trackId = (target as Element).closest<HTMLElement>('[data-track]')?.dataset.track
    if (key === 'Tab' && trackId !== undefined) timeline.showTrack(trackId)
  }

  return (
    <ul
      ref={list}
      className={styles.headers}
      style={{ '--row-height': `${rowHeight}px` } as CSSProperties}
      onKeyUp={bringInSight}
    >
      {tracks.map(([id, name, icon, silent, soloed]) => (
        <li key={id} data-track={id}>
          <TrackHeader
            name={name}
            icon={icon}
            isSilent={silent}
            isSoloed={soloed}
            selection={selectedTrackId && (selectedTrackId === id ? 'this' : 'another')}
            trackId={id}
            actions={actions}
          />
          {selectedTrackId === id && <RegionList trackId={id} actions={actions} />}
        </li>
      ))}
    </ul>
  )
}

type List = RefObject<HTMLUListElement | null>

/** Keeps each header beside its track, and out of the way of an open editor. */
function usePlaces(list: List, timeline: Timeline, tracks: readonly unknown[]): void {
  /** They stay in their places while the song plays. */
  const placed = useRef<{ rows: readonly TrackRow[]; tracks: readonly unknown[] }>(undefined)
  useFrames(timeline, () => {
    if (!list.current) return
    // They fade out in the first part of an editor's opening.
    const opacity = Math.max(0, 1 - 2.5 * timeline.editor.value)
    if (list.current.style.opacity !== String(opacity)) {
      list.current.style.opacity = String(opacity)
      list.current.inert = opacity === 0
    }
    // Nobody sees them below an open editor, and each would cost a part of every frame.
    if (opacity === 0) return
    const { rows } = timeline.tracks
    if (placed.current?.rows === rows && placed.current.tracks === tracks) return
    placed.current = { rows, tracks }
    const tops = new Map(rows.map(({ track, top }) => [track.id, top]))
    for (const header of list.current.children as HTMLCollectionOf<HTMLElement>) {
      header.style.transform = `translateY(${tops.get(header.dataset.track ?? '') ?? 0}px)`
    }
  })
}

/**
 * What had the focus goes with the last sheet or editor. It comes to the track that was added there, or else to the
 * one that was selected last. A track that was deleted leaves it to the first one.
 */
function useReturningFocus(list: List, timeline: Timeline, selectedTrackId: string | undefined): void {
  const isCovered = useSubState(
    StudioState,
    ({ studioSheet, studioEditors }) => studioSheet !== undefined || studioEditors.length > 0,
  )
  const lastTrackId = useRef<string>(undefined)
  useLayoutEffect(() => {
    if (selectedTrackId !== undefined) lastTrackId.current = selectedTrackId
  }, [selectedTrackId])
  const wasCovered = useRef(false)
  useLayoutEffect(() => {
    const isUncovered = wasCovered.current && !isCovered
    wasCovered.current = isCovered
    const { activeElement, body } = document
    if (!isUncovered || (activeElement !== body && !activeElement?.closest('[inert]'))) return
    const headers = [...(list.current?.children ?? [])] as HTMLElement[]
    const lastId = timeline.tracks.addedTrackId ?? lastTrackId.current
    const last = headers.find(({ dataset }) => dataset.track === lastId) ?? headers[0]
    last?.querySelector('button')?.focus({ preventScroll: true })
  }, [isCovered, list, timeline])
}

interface HeaderProps {
  name: string
  icon: TamaroIconName | undefined
  isSilent: boolean
  isSoloed: boolean
  selection: string | undefined
  trackId: string
  actions: TimelineActions
}

const TrackHeader = memo(
  ({ name, icon, isSilent: silent, isSoloed, selection, trackId, actions }: HeaderProps) => (
    <button
      type="button"
      className={styles.header}
      data-selection={selection}
      data-theme-set={selection === 'this' ? 'inverted' : undefined}
      aria-pressed={selection === 'this'}
      aria-label={silent ? t.studio.mutedTrack({ name }) : undefined}
      onClick={() => void actions.selectTrack(trackId)}
    >
      <span className={styles.chip}>
        <span className={styles.slot} data-shown={silent}>
          <TamaroIcon icon="mute" width={12} color="currentColor" />
        </span>
        <span className={styles.slot} data-shown={isSoloed}>
          {/* The spotlight is too dark for the colours of a selected name. */}
          <TamaroIcon
            icon="headphones"
            width={12}
            token={selection === 'this' ? 'textBase' : 'textSpotlight'}
          />
        </span>
        <TamaroIcon icon={icon ?? 'music'} width={12} color={icon ? 'currentColor' : 'transparent'} />
        <span className={styles.name}>{name}</span>
      </span>
    </button>
  ),
)
