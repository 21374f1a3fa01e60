import type { Track } from '@quavella/qproject/tracks/Track'
import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { StudioState } from '../../../song/workspace/StudioState.ts'
import type { Point } from '../../../ui/gestures/Gestures.ts'
import { HorizontalZoomListener } from '../../../ui/gestures/HorizontalZoomListener.tsx'
import { useStore, useSubState } from '../../../ui/store/useSubState.ts'
import type { TamaroIconName } from '../../../ui/themes/TamaroIconName.ts'
import { connectTimeline } from './connectTimeline.ts'
import { contentOf } from './contentOf.ts'
import { JamLight } from './JamLight.tsx'
import { RegionHandles } from './RegionHandles.tsx'
import { Ruler } from './Ruler.tsx'
import styles from './Timeline.module.css'
import type { Timeline } from './Timeline.ts'
import type { TimelineActions } from './TimelineActions.ts'
import { TimelineCanvas } from './TimelineCanvas.tsx'
import { TimelineSlider } from './TimelineSlider.tsx'
import { TrackHeaders } from './TrackHeaders.tsx'

interface Props {
  /** The studio scrolls it with the transport. */
  timeline: Timeline
  actions: TimelineActions
  iconOf: (track: Track) => TamaroIconName | undefined
  /** A touch below the last track. */
  onTapOutside: () => void
  /** What else lies above the tracks. */
  children?: ReactNode
}

/** The timeline of the open project. Edits, zooming and playing show in the next frame, without a render. */
export function CompositionAreaContainer({ timeline, actions, iconOf, onTapOutside, children }: Props) {
  const store = useStore()
  const frame = useRef<HTMLDivElement>(null)
  const isEditorOpen = useSubState(StudioState, ({ studioEditors }) => studioEditors.length > 0)

  useLayoutEffect(() => {
    const shown = store.rootStateStream.subscribe((root) => timeline.show(contentOf(root)))
    return () => shown.unsubscribe()
  }, [store, timeline])

  const tap = useEffectEvent(({ x, y }: Point) => {
    if (timeline.tracks.isOnRuler(y)) return
    const row = timeline.tracks.rowAt(y)
    if (row) void actions.select(row.track.id, timeline.regionAt(x, row)?.id)
    else onTapOutside()
  })
  const pressLong = useEffectEvent(({ x, y }: Point) => {
    if (timeline.tracks.isOnRuler(y)) return false
    const row = timeline.tracks.rowAt(y)
    const region = row && timeline.regionAt(x, row)
    if (!region || !actions.mayOpenRegionTool('moveTool', region.id)) return false
    void actions.openRegionTool('moveTool', row.track.id, region.id)
    return true
  })
  useEffect(
    () => connectTimeline(frame.current as HTMLElement, timeline, { onTap: tap, onLongPress: pressLong }),
    [timeline],
  )
  useLayoutEffect(() => {
    const element = frame.current as HTMLElement
    const size = new ResizeObserver(() => void actions.reportWidth(element.clientWidth))
    size.observe(element)
    return () => size.disconnect()
  }, [actions])

  return (
    <Zoom actions={actions}>
      <div ref={frame} className={styles.timeline} data-testid={`CompositionAreaScrollView_${isEditorOpen}`}>
        <TimelineCanvas timeline={timeline} />
        <JamLight timeline={timeline} />
        <RegionHandles timeline={timeline} actions={actions} />
        <TrackHeaders timeline={timeline} iconOf={iconOf} actions={actions} />
        <Ruler timeline={timeline} actions={actions} />
        <TimelineSlider timeline={timeline} actions={actions} />
        {children}
      </div>
    </Zoom>
  )
}

/** Renders for each step of a pinch, and what it holds doesn't. */
function Zoom({ actions, children }: { actions: TimelineActions; children: ReactNode }) {
  const zoom = useSubState(CompositionAreaState, ({ viewportInSeconds }) => viewportInSeconds)
  return (
    <HorizontalZoomListener zoom={zoom} onZoom={(seconds) => void actions.zoom(seconds)}>
      {children}
    </HorizontalZoomListener>
  )
}
