import type { Box } from './paintRegion.ts'

/** Milliseconds for one sweep. */
const period = 3000
/** How far the band reaches to each side, as a share of the box. */
const reach = 0.25

/** A band of this colour, `#rrggbb`, that sweeps over what is still on its way. */
export function paintShimmer(
  context: CanvasRenderingContext2D,
  { x, y, width, height }: Box,
  now: number,
  strength = 1,
  color = '#f7f7f7',
): void {
  const withAlpha = (alpha: number) =>
    `${color}${Math.round(255 * alpha)
      .toString(16)
      .padStart(2, '0')}`
  const middle = ((now % period) / period) * (1 + 2 * reach) - reach
  const shown = Math.max(width - 1, 1)
  const light = context.createLinearGradient(
    x + (middle - reach) * shown,
    y,
    x + (middle + reach) * shown,
    y + height / 2,
  )
  light.addColorStop(0, withAlpha(0))
  light.addColorStop(0.5, withAlpha(0.3 * strength))
  light.addColorStop(1, withAlpha(0))
  context.fillStyle = light
  context.beginPath()
  context.roundRect(x, y, shown, height, Math.min(height / 8, shown / 2))
  context.fill()
}
