import type { Listeners } from '@quavella/qutils/Listeners'
import { afterMovements } from '../motion/FrameClock.ts'
import { brightnessOf, onThemeChange } from '../themes/tamaroColor.ts'
import { type ThemeColors, themeColors } from '../themes/themeColors.ts'

/** Paints all of an empty canvas. Width and height are in the page's pixels, whatever the screen's are. */
export type Painter = (
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
  colors: ThemeColors,
) => void

/** Nobody sees finer pixels, and every frame pays for them. */
const maxPixelRatio = 2

// Also tells of new pixels in the same size, where the browser can.
const box =
  'devicePixelContentBoxSize' in ResizeObserverEntry.prototype ? 'device-pixel-content-box' : 'content-box'

/**
 * Paints a canvas, and anew after each of the `changes`, in a new size or theme and when fonts have come:
 * once for each frame that is shown. Answers how to stop.
 */
export function connectPainter(canvas: HTMLCanvasElement, paint: Painter, changes: Listeners): () => void {
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  let [width, height] = [0, 0]
  let colors = themeColors[brightnessOf(canvas)]
  let callOff: (() => void) | undefined

  const stopPainting = () => {
    callOff?.()
    callOff = undefined
  }
  const paintNow = () => {
    stopPainting()
    if (width === 0 || height === 0) return
    context.reset()
    context.scale(canvas.width / width, canvas.height / height)
    paint(context, width, height, colors)
  }
  const paintSoon = () => {
    callOff ??= afterMovements(paintNow)
  }

  const size = new ResizeObserver(([entry]) => {
    if (!entry) return
    width = entry.contentRect.width
    height = entry.contentRect.height
    const ratio = Math.min(devicePixelRatio, maxPixelRatio)
    canvas.width = Math.round(width * ratio)
    canvas.height = Math.round(height * ratio)
    // The new size has emptied the canvas, and this frame is about to be shown.
    paintNow()
  })
  size.observe(canvas, { box })
  const stopFollowing = [
    changes.add(paintSoon),
    onThemeChange(() => {
      colors = themeColors[brightnessOf(canvas)]
      paintSoon()
    }),
  ]
  // Phones may take the picture of a page that was hidden.
  canvas.addEventListener('contextrestored', paintSoon)
  document.fonts.addEventListener('loadingdone', paintSoon)

  return () => {
    size.disconnect()
    for (const stop of stopFollowing) stop()
    canvas.removeEventListener('contextrestored', paintSoon)
    document.fonts.removeEventListener('loadingdone', paintSoon)
    stopPainting()
  }
}
