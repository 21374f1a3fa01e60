import { displayClock } from '../motion/FrameClock.ts'
import { FrameLoop } from '../motion/FrameLoop.ts'
import { reaction } from './BlindPresses.ts'

/**
 * For something that goes while people touch it: their next presses must not hit what comes in its place. They count
 * again a moment after it is gone.
 */
export async function coverPlace(
  { left, top, width, height }: DOMRect,
  gone: Promise<unknown>,
  moment = reaction,
): Promise<void> {
  const cover = document.createElement('div')
  const place = { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` }
  Object.assign(cover.style, { position: 'fixed', zIndex: '1', touchAction: 'none', ...place })
  document.body.append(cover)
  await gone
  new FrameLoop(displayClock).wait(moment, () => cover.remove())
}
