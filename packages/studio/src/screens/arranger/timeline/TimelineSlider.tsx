import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { t } from '../../../i18n/strings.ts'
import { StudioState } from '../../../song/workspace/StudioState.ts'
import { traitsOf } from '../../../song/workspace/sheets.ts'
import { useSubState } from '../../../ui/store/useSubState.ts'
import type { Timeline } from './Timeline.ts'
import type { TimelineActions } from './TimelineActions.ts'
import { TimeSlider } from './TimeSlider.tsx'

interface Props {
  timeline: Timeline
  actions: TimelineActions
}

const zoomOfKeys: Record<string, number> = { '+': 0.8, '=': 0.8, '-': 1.25 }

/** That of the open project. Its keys also zoom, and work the tools. */
export function TimelineSlider({ timeline, actions }: Props) {
  const isPlaying = useSubState(AudioState, ({ transportState }) => transportState.playing)
  const slider = useRef<HTMLDivElement>(null)
  // Many tools work by scrolling.
  const help = useSubState(StudioState, ({ studioSheet }) => traitsOf(studioSheet).help?.())
  useEffect(() => {
    if (help !== undefined) slider.current?.focus({ preventScroll: true })
  }, [help])

  function zoom(event: KeyboardEvent) {
    const factor = zoomOfKeys[event.key]
    if (factor === undefined || event.ctrlKey || event.metaKey) return
    event.preventDefault()
    void actions.zoom(timeline.viewport.viewportInSeconds * factor)
  }

  return (
    <TimeSlider
      ref={slider}
      timeline={timeline}
      isPlaying={isPlaying}
      aria-label={help ?? t.studio.timeline}
      onKeyDown={zoom}
    />
  )
}
