/*
 * Shows one canvas that scrolls by painting anew, next to a page element that scrolls by a
 * transform. Dragging changes the offset of a `Scroller`; its listener calls `changes`, which
 * makes the `Canvas` ask for a new picture, and moves the marker. The painter reads the offset
 * when it paints, so nothing has to hand it over. The scroller, the listeners and the painter are
 * made once and keep their identity over renders.
 */
import { Listeners } from '@quavella/qutils/Listeners'
import { useEffect, useRef, useState } from 'react'
import { connectScroller } from '../scrolling/connectScroller.ts'
import { Scroller } from '../scrolling/Scroller.ts'
import { getTrackThemeSetByColorIndex } from '../themes/track_colors.ts'
import { canvasFont } from '../themes/typeScale.ts'
import { Canvas } from './Canvas.tsx'
import type { Painter } from './connectPainter.ts'

/**
 * The regions cover 40 × 220 = 8800 by 50 × 20 = 1000 pixels, more than the frame shows in height:
 * its 400 pixels end after 20 tracks.
 */
const tracks = 50
const regionsOfTrack = 40
const regionWidth = 220
const rowHeight = 20

/**
 * Binds a painter to a scroller. The painter returns nothing, which means that nothing moves by
 * itself: the next picture waits for a change.
 */
const paintRegions =
  (scroller: Scroller): Painter =>
  (context, width, height, colors) => {
    context.font = canvasFont('labelSmall')
    context.textBaseline = 'middle'
    for (let index = 0; index < tracks * regionsOfTrack; index++) {
      // Counts down the tracks first: index 53 is row 3 of column 1.
      const [row, column] = [index % tracks, Math.floor(index / tracks)]
      // At an offset of 300, column 1 starts at 220 - 300 = -80 and still shows its last 140
      // pixels.
      const [x, y] = [column * regionWidth - scroller.offset, row * rowHeight]
      // Leaves out what lies outside the canvas before any path or text is made for it.
      if (x > width || x + regionWidth < 0 || y > height) continue
      // The colours repeat after ten tracks; an index without a theme set of its own falls back to
      // `base`.
      const set = colors[getTrackThemeSetByColorIndex(row % 10) ?? 'base']
      context.fillStyle = set.backgroundBase
      context.beginPath()
      context.roundRect(x + 1, y + 1, regionWidth - 2, rowHeight - 2, 4)
      context.fill()
      context.fillStyle = set.textBase
      context.fillText(`Region ${index + 1}`, x + 8, y + rowHeight / 2 + 1)
      // Starts at 72 to leave room for the label, and ends 8 pixels before the region does.
      for (let wave = 72; wave < regionWidth - 8; wave += 4) {
        // Between 0 and 14 pixels, so that the highest bar keeps 3 pixels of its row free above
        // and below.
        const loudness = Math.abs(Math.sin(wave * 0.11 + index)) * (rowHeight - 6)
        context.fillRect(x + wave, y + (rowHeight - loudness) / 2, 2, loudness)
      }
    }
  }

/** Drag it: two thousand regions in one canvas, painted in the very frames in which the marker beside them moves. */
export function PaintedRegions() {
  const frame = useRef<HTMLDivElement>(null)
  const marker = useRef<HTMLDivElement>(null)
  const [changes] = useState(() => new Listeners())
  const [scroller] = useState(() => new Scroller())
  // A painter made in each render would be another function each time, and the canvas would paint
  // for it.
  const [paint] = useState(() => paintRegions(scroller))
  useEffect(() => {
    const view = frame.current as HTMLElement
    // The last offset brings the end of the regions to the right edge: a view of 800 pixels
    // scrolls by up to 8000.
    scroller.resize({ max: regionsOfTrack * regionWidth - view.clientWidth, viewport: view.clientWidth })
    const stopFollowing = scroller.onChange((offset) => {
      changes.call()
      // Follows the line between the first two columns: at an offset of 100 both are at 120. It
      // writes to the element itself, without a render.
      marker.current?.style.setProperty('transform', `translateX(${regionWidth - offset}px)`)
    })
    const disconnect = connectScroller(view, scroller)
    return () => {
      disconnect()
      stopFollowing()
    }
  }, [scroller, changes])
  return (
    <div ref={frame} style={{ position: 'relative', height: 400, overflow: 'hidden' }}>
      <Canvas paint={paint} changes={changes} aria-label="Regions" role="img" />
      <div
        ref={marker}
        style={{
          position: 'absolute',
          inset: '0 auto 0 -1px',
          width: 2,
          background: 'var(--text-base)',
          transform: `translateX(${regionWidth}px)`,
        }}
      />
    </div>
  )
}
