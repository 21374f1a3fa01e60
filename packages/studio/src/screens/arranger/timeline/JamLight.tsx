import { useRef, useState } from 'react'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { useSubState } from '../../../ui/store/useSubState.ts'
import styles from './Timeline.module.css'
import type { Timeline } from './Timeline.ts'
import { useFrames } from './useFrames.ts'

/** Sweeps over what is being played and isn't saved yet, and is gone. The timeline paints no frames for it. */
export function JamLight({ timeline }: { timeline: Timeline }) {
  const regionId = useSubState(CompositionAreaState, ({ jamRegionId }) => jamRegionId)
  const [litRegionId, setLitRegionId] = useState<string>()
  const light = useRef<HTMLDivElement>(null)

  useFrames(timeline, () => {
    if (!light.current || regionId === undefined) return
    const row = timeline.tracks.rows.find(({ track }) => track.getRegion(regionId))
    const region = row?.track.getRegion(regionId)
    light.current.hidden = !region
    if (!row || !region) return
    const { style } = light.current
    style.transform = `translate(${timeline.xOf(region.startBeat)}px, ${row.top}px)`
    style.width = `${region.length * timeline.pixelsPerBeat}px`
    style.height = `${row.height}px`
  })

  if (regionId === undefined || regionId === litRegionId) return null
  return (
    <div
      key={regionId}
      ref={light}
      className={styles.jamLight}
      data-testid="jam-light"
      onAnimationEnd={() => setLitRegionId(regionId)}
    />
  )
}
