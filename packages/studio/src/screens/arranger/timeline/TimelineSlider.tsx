import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { t } from '../../../i18n/strings.ts'
import { StudioState } from '../../../song/workspace/StudioState.ts'
import { traitsOf } from '../../../song/workspace/sheets.ts'
import { useSubState } from '../../../ui/store/useSubState.ts'
import { secondsText } from './secondsText.ts'
import styles from './Timeline.module.css'
import { endInSeconds, type Timeline } from './Timeline.ts'
import type { TimelineActions } from './TimelineActions.ts'
import { useFrames } from './useFrames.ts'

interface Props {
  timeline: Timeline
  actions: TimelineActions
}

const zoomOfKeys: Record<string, number> = { '+': 0.8, '=': 0.8, '-': 1.25 }

/** Takes the focus for the timeline, which its keys scroll and zoom, and says which time is under the playhead. */
export function TimelineSlider({ timeline, actions }: Props) {
  const isPlaying = useSubState(AudioState, ({ transportState }) => transportState.playing)
  const slider = useRef<HTMLDivElement>(null)
  // Many tools work by scrolling.
  const help = useSubState(StudioState, ({ studioSheet }) => traitsOf(studioSheet).help?.())
  useEffect(() => {
    if (help !== undefined) slider.current?.focus({ preventScroll: true })
  }, [help])

  useFrames(timeline, () => {
    // Else a screen reader would talk for as long as the song plays.
    if (isPlaying || !slider.current) return
    const text = secondsText(timeline.seconds, 2)
    if (slider.current.getAttribute('aria-valuetext') === text) return
    slider.current.setAttribute('aria-valuetext', text)
    slider.current.setAttribute('aria-valuenow', String(timeline.seconds))
  })

  function zoom(event: KeyboardEvent) {
    const factor = zoomOfKeys[event.key]
    if (factor === undefined || event.ctrlKey || event.metaKey) return
    event.preventDefault()
    void actions.zoom(timeline.viewport.viewportInSeconds * factor)
  }

  return (
    <div
      ref={slider}
      className={styles.slider}
      role="slider"
      tabIndex={0}
      aria-label={help ?? t.studio.timeline}
      aria-valuenow={0}
      aria-valuemin={0}
      aria-valuemax={endInSeconds}
      onKeyDown={zoom}
    />
  )
}
