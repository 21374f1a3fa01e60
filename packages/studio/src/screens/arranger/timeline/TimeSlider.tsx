import { type ComponentProps, useImperativeHandle, useRef } from 'react'
import { t } from '../../../i18n/strings.ts'
import { secondsText } from './secondsText.ts'
import styles from './Timeline.module.css'
import { endInSeconds, type Timeline } from './Timeline.ts'
import { useFrames } from './useFrames.ts'

interface Props extends ComponentProps<'div'> {
  timeline: Timeline
  isPlaying: boolean
}

/** Takes the focus for a timeline, which its keys scroll, and says which time is under the playhead. */
export function TimeSlider({ timeline, isPlaying, ref, ...rest }: Props) {
  const slider = useRef<HTMLDivElement>(null)
  useImperativeHandle(ref, () => slider.current as HTMLDivElement)

  useFrames(timeline, () => {
    // Else a screen reader would talk for as long as the song plays.
    if (isPlaying || !slider.current) return
    const text = secondsText(timeline.seconds, 2)
    if (slider.current.getAttribute('aria-valuetext') === text) return
    slider.current.setAttribute('aria-valuetext', text)
    slider.current.setAttribute('aria-valuenow', String(timeline.seconds))
  })

  return (
    <div
      aria-label={t.studio.timeline}
      {...rest}
      ref={slider}
      className={styles.slider}
      role="slider"
      tabIndex={0}
      aria-valuenow={0}
      aria-valuemin={0}
      aria-valuemax={endInSeconds}
    />
  )
}
