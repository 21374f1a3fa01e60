/*
 * Shows the current song in a bar and turns touches on it into calls of its owner. The playlist
 * state decides which song is shown and whether the bar is visible, and the bar itself changes
 * neither. Position updates and finger movements are written straight to the elements' styles, so
 * they cause no render. A drag is summed up while it lasts and judged only at its end, by distance
 * and main direction.
 */
import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react'
import { t } from '../../i18n/strings.ts'
import type { AudioPlayerHandler, SkipDirection } from '../../song/playlist/AudioPlayerHandler.ts'
import { PlaylistState } from '../../song/playlist/PlaylistState.ts'
import type { ProjectListItemData } from '../../song/projects/ProjectListService.ts'
import { FrostedGlass } from '../../ui/controls/FrostedGlass.tsx'
import { Pressable } from '../../ui/controls/Pressable.tsx'
import { RoundIconButton } from '../../ui/controls/RoundIconButton.tsx'
import { TransportPosition } from '../../ui/controls/TransportPosition.tsx'
import { connectGestures } from '../../ui/gestures/connectGestures.ts'
import { Gestures, type Point } from '../../ui/gestures/Gestures.ts'
import { useSubState } from '../../ui/store/useSubState.ts'
import styles from './Player.module.css'
import { TrackLanes } from './TrackLanes.tsx'
import { tintOf } from './tintOf.ts'
import { type SongPictures, useSongPicture } from './useSongPicture.ts'

interface Props {
  player: AudioPlayerHandler
  pictures: SongPictures
  isTablet: boolean
  onStop: (projectId: string) => void
  onSkip: (direction: SkipDirection) => void
  onOpen: (item: ProjectListItemData) => void
}

/**
 * Says over a list what one listens to. A swipe to the side plays a neighbour, one down stops, one up or a tap opens
 * the whole player.
 */
export function FloatingPlayer({ player, pictures, isTablet, onStop, onSkip, onOpen }: Props) {
  const { currentItem, isFloatingPlayerVisible } = useSubState(PlaylistState)
  // It leaves with the song that it had.
  const [item, setItem] = useState(currentItem)
  // Setting state during render makes React start over with the new item at once. The comparison
  // ends this after one round, and an undefined current item leaves the last song in place while
  // the bar goes away.
  if (currentItem && currentItem !== item) setItem(currentItem)
  // Called before the early return, since hooks have to run in the same order on every render.
  const picture = useSongPicture(pictures, item?.project.id ?? '')
  if (!item) return null
  const { project, mixDuration = 0 } = item
  const content = (
    <Swipeable
      inert={!isFloatingPlayerVisible}
      onSkip={onSkip}
      onDown={() => onStop(project.id)}
      onUp={() => onOpen(item)}
    >
      <RoundIconButton icon="stop" tooltip={t.studio.pause} onPress={() => onStop(project.id)} />
      <Pressable className={styles.song} onPress={() => onOpen(item)}>
        <span className={styles.words}>
          <span className={styles.title}>{project.title}</span>
          <TransportPosition positions={player.positionStream} duration={Math.round(mixDuration)} />
        </span>
        <span className={styles.lanes} aria-hidden="true">
          {picture && <TrackLanes picture={picture} />}
          <Playhead player={player} duration={mixDuration} />
        </span>
      </Pressable>
    </Swipeable>
  )
  return (
    <div
      className={styles.floating}
      data-visible={isFloatingPlayerVisible || undefined}
      style={{ '--tint': tintOf(project) } as CSSProperties}
      data-testid={`floating-player-${project.id}`}
    >
      {isTablet ? (
        <FrostedGlass blur={8}>{content}</FrostedGlass>
      ) : (
        <div className={styles.tinted}>{content}</div>
      )}
    </div>
  )
}

function Playhead({ player, duration }: { player: AudioPlayerHandler; duration: number }) {
  const line = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    const subscription = player.positionStream.subscribe((seconds) => {
      // At 23.4 of 93.6 seconds the line stands at 25%. Without a known duration it stays at the
      // left edge instead of dividing by zero.
      if (line.current) line.current.style.left = `${duration > 0 ? (seconds / duration) * 100 : 0}%`
    })
    return () => subscription.unsubscribe()
  }, [player, duration])
  return <span ref={line} className={styles.playhead} />
}

interface SwipeableProps {
  /** Not on the frame around it, which a recording over the list takes out of use. */
  inert: boolean
  onSkip: Props['onSkip']
  onUp: () => void
  onDown: () => void
  children: React.ReactNode
}

/** In pixels: a finger that goes less far changes its mind. */
const leastSwipe = 40

/** Follows the finger, and springs back. */
function Swipeable({ inert, onSkip, onUp, onDown, children }: SwipeableProps) {
  const frame = useRef<HTMLDivElement>(null)
  // An effect event sees the callbacks of the latest render, so the gestures below can be
  // connected once and still act on the song shown now.
  const act = useEffectEvent(({ x, y }: Point) => {
    // The longer axis counts: a drag of 30 by 35 does nothing, and one of 50 to the left and 20
    // down plays the next song. Equal distances count as vertical.
    if (Math.max(Math.abs(x), Math.abs(y)) < leastSwipe) return
    if (Math.abs(x) > Math.abs(y)) onSkip(x < 0 ? 'next' : 'previous')
    else if (y > 0) onDown()
    else onUp()
  })
  useEffect(() => {
    const element = frame.current as HTMLElement
    let moved: Point = { x: 0, y: 0 }
    const gestures = new Gestures({
      onDragStart() {
        moved = { x: 0, y: 0 }
        element.toggleAttribute('data-held', true)
      },
      onDrag({ x, y }) {
        // Each call brings only the step since the last one, so the steps are added up.
        moved = { x: moved.x + x, y: moved.y + y }
        const isSideways = Math.abs(moved.x) > Math.abs(moved.y)
        // Only the main direction is followed, and up or down at half the distance: 60 pixels down
        // move the bar by 30, but the full 60 count at the end.
        element.style.translate = isSideways ? `${moved.x}px` : `0 ${moved.y / 2}px`
      },
      onDragEnd() {
        element.removeAttribute('data-held')
        // Clearing the inline style hands the position back to the style sheet, whether or not the
        // drag was long enough to act.
        element.style.translate = ''
        act(moved)
      },
    })
    return connectGestures(element, gestures)
  }, [])
  return (
    <div ref={frame} className={styles.swipeable} inert={inert}>
      {children}
    </div>
  )
}
