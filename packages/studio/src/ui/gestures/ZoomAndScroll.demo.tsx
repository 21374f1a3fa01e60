/*
 * Shows 24 numbered beats in a scrolling strip, as wide as the zoom value makes them. The seconds
 * are held here and passed to the listener; what it reports is clamped to 2 to 32 before it is
 * stored, so the next pinch starts from a value in that range.
 */
import { useState } from 'react'
import { Scroller } from '../scrolling/Scroller.ts'
import { ScrollStrip } from '../scrolling/ScrollStrip.tsx'
import { HorizontalZoomListener } from './HorizontalZoomListener.tsx'

/** Pinch it, or turn the wheel with the control key down. */
export function ZoomAndScroll() {
  const [seconds, setSeconds] = useState(8)
  const [scroller] = useState(() => new Scroller())
  // More seconds in view make narrower beats: 1200 px at 2, 300 at 8, 75 at 32.
  const width = 2400 / seconds
  return (
    <div style={{ height: 96 }}>
      <HorizontalZoomListener zoom={seconds} onZoom={(zoom) => setSeconds(Math.min(Math.max(zoom, 2), 32))}>
        <ScrollStrip scroller={scroller} style={{ height: '100%' }}>
          {Array.from({ length: 24 }, (_, beat) => (
            <span
              key={beat}
              style={{
                flex: 'none',
                boxSizing: 'border-box',
                width,
                padding: 4,
                borderLeft: '1px solid var(--decorative-subdued)',
                background: beat % 4 ? 'none' : 'var(--background-tinted-base)',
              }}
            >
              {beat + 1}
            </span>
          ))}
        </ScrollStrip>
      </HorizontalZoomListener>
    </div>
  )
}
