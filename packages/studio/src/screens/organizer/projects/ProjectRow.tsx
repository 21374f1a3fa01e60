/*
 * Draws one project as a row that can be played, opened and swiped, and asks the service about it
 * only while it is in view. The item that comes back is handed on to the picture service to draw,
 * and the duration of the picture stands in where the item has none. The `ref` that starts the
 * asking sits on the element of the duration, which therefore has to be there even while it is
 * empty. Asking ends once the song is mixed, and begins anew when `refreshes` changes.
 */
import { pause } from '@quavella/qutils/pause'
import { ignored } from '@quavella/qutils/promises'
import { simpleBackoff } from '@quavella/qutils/TaskRetry'
import { startTransition, useCallback, useEffect, useState } from 'react'
import { t } from '../../../i18n/strings.ts'
import { isPlayable } from '../../../song/playlist/PlaylistPlaybackService.ts'
import type { ProjectSearchSkeleton } from '../../../song/projects/FoldersState.ts'
import { isMixed, type ProjectListService } from '../../../song/projects/ProjectListService.ts'
import type { SongPictureService } from '../../../song/projects/SongPictureService.ts'
import { LoadIndicator } from '../../../ui/controls/LoadIndicator.tsx'
import { Ring } from '../../../ui/controls/Ring.tsx'
import { RoundIconButton } from '../../../ui/controls/RoundIconButton.tsx'
import { formatTime } from '../../../ui/controls/time.ts'
import { ListRow } from '../../../ui/lists/ListRow.tsx'
import { SwipeRow } from '../../../ui/lists/SwipeRow.tsx'
import { useSongPicture } from '../../player/useSongPicture.ts'
import type { ProjectListActions } from './ProjectListActions.ts'
import { ProjectPreview } from './ProjectPreview.tsx'
import styles from './Projects.module.css'

interface Props {
  project: ProjectSearchSkeleton
  /** How often the list was asked for anew. */
  refreshes: number
  isPlaying: boolean
  /**
   * Just the members that the row uses, so that plain objects will do in tests.
   */
  actions: Pick<ProjectListActions, 'open' | 'export' | 'rename' | 'delete'>
  onTogglePlay: () => void
  projectListService: Pick<ProjectListService, 'getKnownItemData' | 'fetchProjectListItemData'>
  pictures: Pick<SongPictureService, 'changes' | 'get' | 'draw'>
}

/** Rows that only fly past ask for nothing. */
const restBeforeAsking = 500
/** In milliseconds: how often to ask while the song is being mixed, and the longest pause while it is not. */
const [firstPause, longestPause] = [4000, 60_000]

/**
 * What the service tells of the project, and the `ref` of an element: it is asked while that is in view, and after each
 * refresh again.
 */
function useItemData(projectId: string, refreshes: number, service: Props['projectListService']) {
  // Read once, when the row mounts, so that what is already known shows in the first render.
  // Another `projectId` would not read it again; the container keys its rows by project id.
  const [item, setItem] = useState(() => service.getKnownItemData(projectId))
  const askInView = useCallback(
    (element: Element | null) => {
      if (!element) return
      // One visit lasts from the moment the row comes into view until it leaves, and has a
      // controller of its own.
      async function ask({ signal }: AbortController) {
        await pause(restBeforeAsking, signal)
        let delay = firstPause
        while (!signal.aborted) {
          // Without a connection the row makes do with its title.
          const found = await service.fetchProjectListItemData(projectId).catch(() => undefined)
          // The request itself isn't cancelled, so its answer can arrive after the row has left;
          // it is dropped then.
          if (signal.aborted) return
          // All rows in view get theirs at about the same time. Touches go first.
          if (found) startTransition(() => setItem(found))
          // A failed request gives undefined and doesn't end the loop: the row tries again after
          // the pause.
          if (found && isMixed(found)) return
          await pause(delay, signal)
          // Sets the pause that follows the next request; the first one is 4 seconds whatever the
          // answer was. While the song is being mixed it stays at 4 seconds or returns there,
          // otherwise it grows up to 60.
          delay = found?.mixStatus === 'rendering' ? firstPause : simpleBackoff(delay, longestPause)
        }
      }
      let visit = new AbortController()
      const view = new IntersectionObserver((entries) => {
        // Ends the earlier visit before another can begin, so two loops never go on asking for one
        // row. When the row leaves the view, this is also what stops it.
        visit.abort()
        visit = new AbortController()
        // Several changes can be reported at once, in order of time; the last one tells where the
        // row is now.
        if (entries.at(-1)?.isIntersecting) void ask(visit)
      })
      // The observer reports once right after this, so a row that is in view from the start asks
      // without any scrolling.
      view.observe(element)
      // React runs this when the element goes or the callback changes, so an old visit ends before
      // a new `ref` starts its own.
      return () => {
        view.disconnect()
        visit.abort()
      }
    },
    // A new `ref` begins anew.
    [projectId, refreshes, service],
  )
  return [item, askInView] as const
}

export function ProjectRow({
  project,
  refreshes,
  isPlaying,
  actions,
  onTogglePlay,
  projectListService,
  pictures,
}: Props) {
  const [item, askInView] = useItemData(project.id, refreshes, projectListService)
  const picture = useSongPicture(pictures, project.id)
  // Draws for each new item. The signal of the last drawing is aborted when another item comes or
  // the row unmounts.
  useEffect(() => {
    const visit = new AbortController()
    if (item) void ignored(pictures.draw(item, visit.signal))
    return () => visit.abort()
  }, [item, pictures])
  // The item goes first, but one without a duration, as while its song is being mixed, falls back
  // to the picture. A duration of 0 is kept, since only null and undefined fall through.
  const duration = item?.mixDuration ?? picture?.duration
  // Until the service has answered, what was heard last will be there still.
  const canPlay = item ? isPlayable(item) : Boolean(duration)
  const isMixing = item?.mixStatus === 'rendering'
  const [isOpening, setOpening] = useState(false)
  // `finally` takes the indicator away also when opening fails; the failure itself still goes on
  // to the caller.
  const open = async () => {
    setOpening(true)
    await actions.open(project).finally(() => setOpening(false))
  }
  // Playing goes before mixing: a song that plays while it is mixed anew is labelled with pause.
  const playLabel = isPlaying ? t.studio.pause : isMixing ? t.organizer.mixing : t.studio.play
  const swipeActions = [
    {
      label: t.organizer.export,
      icon: 'download',
      themeSet: 'purpleRain',
      onPress: () => actions.export(project),
    },
    { label: t.organizer.rename, icon: 'name', themeSet: 'maroon', onPress: () => actions.rename(project) },
    {
      label: t.organizer.delete,
      icon: 'delete',
      themeSet: 'negative',
      onPress: () => actions.delete(project),
    },
  ] as const
  // Swiping has to wait for an item, whereas the menu opens without one. The ring over the play
  // button gives way to the load indicator when a song is opened while it is being mixed.
  return (
    <SwipeRow
      actions={swipeActions}
      canSwipe={item !== undefined}
      menuLabel={`${t.studio.projectMenu}, ${project.title}`}
    >
      <ListRow
        className={`${styles.row}`}
        data-testid={`project_${project.id}`}
        aria-label={t.organizer.projectRowLabel({ name: project.title })}
        title={project.title}
        start={
          <div className={styles.play}>
            <RoundIconButton
              icon={isPlaying ? 'stop' : 'play'}
              tooltip={playLabel}
              aria-label={`${playLabel}, ${project.title}`}
              onPress={canPlay ? onTogglePlay : undefined}
            />
            {(isMixing || isOpening) && (
              <span className={styles.ring}>
                {isOpening ? <LoadIndicator backgroundColor="transparent" /> : <Ring />}
              </span>
            )}
          </div>
        }
        end={
          <>
            <ProjectPreview cover={item?.coverPhotoIconUrl} picture={picture} />
            <span ref={askInView} className={styles.duration}>
              {duration !== undefined && formatTime(Math.round(duration))}
            </span>
          </>
        }
        minimumDuration={1000}
        onPress={open}
      />
    </SwipeRow>
  )
}
