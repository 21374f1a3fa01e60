import type { Point } from './Gestures.ts'

/** The mean distance of the fingers from their middle. */
function spanOf(points: readonly Point[]): number {
  const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
  const [x, y] = [mean(points.map((point) => point.x)), mean(points.map((point) => point.y))]
  return mean(points.map((point) => Math.hypot(point.x - x, point.y - y)))
}

/** Turns the movements of two or more fingers into a zoom value. */
export class Pinch {
  private readonly fingers = new Map<number, Point>()
  private startZoom = 1
  private startSpan = 0

  get isMultiTouch(): boolean {
    return this.fingers.size > 1
  }

  /** Every finger that comes or goes starts the pinch anew from the present zoom, so that nothing jumps. */
  down(finger: number, point: Point, zoom: number): void {
    this.fingers.set(finger, point)
    this.restart(zoom)
  }

  up(finger: number, zoom: number): void {
    this.fingers.delete(finger)
    this.restart(zoom)
  }

  /** The new zoom value: fingers at twice their distance halve it. */
  move(finger: number, point: Point): number | undefined {
    if (!this.fingers.has(finger)) return
    this.fingers.set(finger, point)
    const span = spanOf([...this.fingers.values()])
    return this.isMultiTouch && this.startSpan > 0 && span > 0
      ? (this.startZoom * this.startSpan) / span
      : undefined
  }

  private restart(zoom: number): void {
    this.startZoom = zoom
    this.startSpan = spanOf([...this.fingers.values()])
  }
}
