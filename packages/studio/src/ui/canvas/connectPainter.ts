import type { Listeners } from '@quavella/qutils/Listeners'
import { afterMovements } from '../motion/FrameClock.ts'
import { brightnessOf, onThemeChange } from '../themes/tamaroColor.ts'
import { type ThemeColors, themeColors } from '../themes/themeColors.ts'

/**
 * Paints all of an empty canvas. Width and height are in the page's pixels, whatever the screen's are.
 * Answers whether something is still moving: the next frame is then painted as well.
 */
export type Painter = (
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
  colors: ThemeColors,
) => boolean | undefined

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
  let colors: ThemeColors
  let callOff: (() => void) | undefined

  const readColors = () => {
    colors = themeColors[brightnessOf(canvas)]
  }
  const stopPainting = () => {
    callOff?.()
    callOff = undefined
  }
  const paintNow = () => {
    stopPainting()
    if (width === 0 || height === 0) return
    context.reset()
    context.scale(canvas.width / width, canvas.height / height)
    const isMoving = paint(context, width, height, colors)
    // What the painter itself has changed is in the picture.
    stopPainting()
    if (isMoving) paintSoon()
  }
  const paintSoon = () => {
    callOff ??= afterMovements(paintNow)
  }

  const size = new ResizeObserver(([entry]) => {
    if (!entry) return
    // Not before: the browser would have to lay out a page that is still being made.
    readColors()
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
      readColors()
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
