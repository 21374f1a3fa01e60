import { useState } from 'react'
import { Canvas } from '../../../ui/canvas/Canvas.tsx'
import type { Painter } from '../../../ui/canvas/connectPainter.ts'
import { TimelinePainter } from './paint/paintTimeline.ts'
import { Transitions } from './paint/Transitions.ts'
import type { Timeline } from './Timeline.ts'

const paintTimeline = (timeline: Timeline): Painter => {
  const transitions = new Transitions()
  return (context, width, height, colors) => {
    if (width !== timeline.width || height !== timeline.height) timeline.resize(width, height)
    const now = performance.now()
    transitions.beginFrame(now)
    new TimelinePainter(timeline, transitions, context, colors, now).paint()
    timeline.frames.call()
    if (transitions.isMoving) timeline.changes.call()
  }
}

/** The tracks, their regions and the playhead, in one picture that needs no elements. */
export function TimelineCanvas({ timeline }: { timeline: Timeline }) {
  const [paint] = useState(() => paintTimeline(timeline))
  return <Canvas paint={paint} changes={timeline.changes} aria-hidden="true" />
}
