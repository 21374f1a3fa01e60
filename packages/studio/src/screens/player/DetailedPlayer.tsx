/*
 * Draws the full player and wires up its buttons. Title and length come from the playlist state,
 * while sound and picture go through one PlayerSession that follows the same state by itself. A
 * skip goes out through onSkip, and the next song comes back by way of the store, which updates
 * both heading and timeline. Play and pause ask the session rather than the audio player, because
 * the session also knows of a finger that holds the song. Export, move and open act on the song
 * shown now, which may differ from the one the player began with.
 */
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { t } from '../../i18n/strings.ts'
import type { SkipDirection } from '../../song/playlist/AudioPlayerHandler.ts'
import { type PlaylistRepeatMode, PlaylistState } from '../../song/playlist/PlaylistState.ts'
import type { ProjectListItemData } from '../../song/projects/ProjectListService.ts'
import { Button } from '../../ui/controls/Button.tsx'
import { FrostedGlass } from '../../ui/controls/FrostedGlass.tsx'
import { IconButton } from '../../ui/controls/IconButton.tsx'
import { RoundIconButton } from '../../ui/controls/RoundIconButton.tsx'
import { TransportPosition } from '../../ui/controls/TransportPosition.tsx'
import { useModalTitleId } from '../../ui/controls/useModalTitleId.ts'
import { useStream } from '../../ui/store/useStream.ts'
import { useStore, useSubState } from '../../ui/store/useSubState.ts'
import { connectTimeline } from '../arranger/timeline/connectTimeline.ts'
import { TimelineCanvas } from '../arranger/timeline/TimelineCanvas.tsx'
import { TimeSlider } from '../arranger/timeline/TimeSlider.tsx'
import type { PlayerNeeds } from './ListPlayback.ts'
import styles from './Player.module.css'
import { PlayerSession } from './PlayerSession.ts'
import { tintOf } from './tintOf.ts'

interface Props {
  services: PlayerNeeds
  isTablet: boolean
  /** The one to begin with: others may follow it. */
  item: ProjectListItemData
  onSkip: (direction: SkipDirection) => void
  onClose: () => void
  onOpenStudio: (projectId: string) => void
  onExport: (projectId: string) => void
  onMove: (projectId: string) => void
}

/** What a press on the button does next. */
const repeatTooltips: Readonly<Record<PlaylistRepeatMode, () => string>> = {
  // Functions rather than strings, so that t is read when the button is drawn and not once when
  // the module loads. The texts follow the order none, all, single, and back to none.
  none: () => t.organizer.enableRepeat,
  all: () => t.organizer.enableRepeatSingle,
  single: () => t.organizer.disableRepeat,
}

/** A finished song with all its tracks: to listen to, to move through, and to go on with. */
export function DetailedPlayer({ services, isTablet, item: first, onSkip, onClose, ...actions }: Props) {
  const { audioPlayerHandler: player, playlistPlaybackService: playlist } = services
  // While the store has no current item, the one passed in stands in for it. The session falls
  // back in the same way, so heading and picture agree.
  const { currentItem = first, repeatMode } = useSubState(PlaylistState)
  const { project, mixDuration = 0 } = currentItem
  const store = useStore()
  // Built once and kept in state: a new session on a later render would come with a new timeline
  // and lose track of a held song.
  const [session] = useState(() => new PlayerSession(services, store, first))
  // Stays true while a finger holds a song that was playing, although the audio is paused then, so
  // the button keeps offering pause.
  const isGoing = useStream(session.isGoing)
  const picture = useRef<HTMLDivElement>(null)
  useEffect(() => session.connect(), [session])
  // The cast holds because the picture's div is part of every render, so its ref is filled before
  // effects run.
  useEffect(
    () =>
      connectTimeline(picture.current as HTMLElement, session.timeline, {
        onTap() {},
        onLongPress: () => false,
      }),
    [session],
  )

  // The pause has to come before the close. Once the player unmounts, its session disconnects, and
  // that would start a song that is still held again.
  function openStudio() {
    session.pause()
    onClose()
    actions.onOpenStudio(project.id)
  }

  // The markup calls the hook useModalTitleId, so it has to be built on every render, with no
  // early return before it.
  const frame = (
    <div className={styles.detailed} style={{ '--tint': tintOf(project) } as CSSProperties}>
      <header className={styles.bar}>
        <IconButton icon="chevronDown" aria-label={t.audioProducer.close} onPress={onClose} />
        <div className={styles.heading}>
          <h1 id={useModalTitleId()} className={styles.title}>
            {project.title}
          </h1>
          <TransportPosition positions={player.positionStream} duration={Math.round(mixDuration)} />
        </div>
        <IconButton
          icon="folderOpen"
          iconWidth={18}
          aria-label={t.organizer.moveToFolder}
          data-testid="detailed-player-folder-button"
          onPress={() => actions.onMove(project.id)}
        />
        <Button
          size="small"
          icon="download"
          data-testid="detailed-player-export-button"
          onPress={() => actions.onExport(project.id)}
        >
          {t.organizer.export}
        </Button>
      </header>
      <div ref={picture} className={styles.picture}>
        <TimelineCanvas timeline={session.timeline} />
        <TimeSlider timeline={session.timeline} isPlaying={isGoing} />
      </div>
      <div className={styles.open}>
        <Button primary onPress={openStudio}>
          {t.organizer.openProject}
        </Button>
      </div>
      <div className={styles.controls}>
        <RoundIconButton
          icon="backToStart"
          tooltip={t.studio.goToStart}
          data-testid="rewind-button"
          onPress={() => onSkip('previous')}
        />
        <RoundIconButton
          icon={isGoing ? 'pause' : 'play'}
          tooltip={isGoing ? t.studio.pause : t.studio.play}
          data-testid="play-button"
          onPress={() => session.togglePlay()}
        />
        <RoundIconButton
          icon="backToStart"
          className={styles.forward}
          aria-label={t.common.next}
          data-testid="forward-button"
          onPress={() => onSkip('next')}
        />
        <RoundIconButton
          icon={repeatMode === 'single' ? 'cycleOne' : 'cycle'}
          {...(repeatMode !== 'none' && { themeSet: 'primary', token: 'backgroundBase' })}
          tooltip={repeatTooltips[repeatMode]()}
          data-testid="repeat-button"
          onPress={() => void playlist.cycleRepeatMode()}
        />
      </div>
    </div>
  )
  return isTablet ? <FrostedGlass blur={8}>{frame}</FrostedGlass> : frame
}
