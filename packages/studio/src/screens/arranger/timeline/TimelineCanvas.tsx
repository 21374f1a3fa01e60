import { type RefObject, useRef, useState } from 'react'
import { Canvas } from '../../../ui/canvas/Canvas.tsx'
import type { Painter } from '../../../ui/canvas/connectPainter.ts'
import { Lights } from './paint/Lights.ts'
import { TimelinePainter } from './paint/paintTimeline.ts'
import { Transitions } from './paint/Transitions.ts'
import styles from './Timeline.module.css'
import type { Timeline } from './Timeline.ts'

const paintTimeline = (timeline: Timeline, layer: RefObject<HTMLElement | null>): Painter => {
  const transitions = new Transitions()
  const lights = new Lights(layer)
  return (context, width, height, colors) => {
    if (width !== timeline.width || height !== timeline.height) timeline.resize(width, height)
    transitions.beginFrame(performance.now())
    new TimelinePainter(timeline, transitions, lights, context, colors).paint()
    timeline.frames.call()
    return transitions.isMoving
  }
}

/** The tracks, their regions and the playhead, in one picture. Only what is on its way has elements, which light it. */
export function TimelineCanvas({ timeline }: { timeline: Timeline }) {
  const lights = useRef<HTMLDivElement>(null)
  const [paint] = useState(() => paintTimeline(timeline, lights))
  return (
    <>
      <Canvas paint={paint} changes={timeline.changes} aria-hidden="true" />
      <div ref={lights} className={styles.lights} />
    </>
  )
}
