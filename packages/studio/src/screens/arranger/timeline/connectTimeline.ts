import { snapResolution, toolSnapResolution } from '../../../song/workspace/viewport.ts'
import { connectGestures } from '../../../ui/gestures/connectGestures.ts'
import { Gestures, type Point } from '../../../ui/gestures/Gestures.ts'
import type { Scroller } from '../../../ui/scrolling/Scroller.ts'
import type { Timeline } from './Timeline.ts'

interface TimelineInput {
  readonly onTap: (point: Point) => void
  /** Answers whether anything has come of it: else the finger may still scroll. */
  readonly onLongPress: (point: Point) => boolean
}

/** How far a finger that scrolls one way goes the other way before that scrolls too. */
const secondWay = 12
const wheelPause = 150
const wheelLine = 16

/** One way of scrolling. It begins only with a movement its own way: looking at another track stops no song. */
class Way {
  private readonly scroller: Scroller
  private pending = 0
  private quiet: ReturnType<typeof setTimeout> | undefined
  isMoving = false

  constructor(scroller: Scroller) {
    this.scroller = scroller
  }

  begin(): void {
    this.pending = 0
    this.isMoving = true
    this.scroller.beginDrag()
  }

  drag(movement: number): void {
    if (!this.isMoving) {
      this.pending += movement
      if (Math.abs(this.pending) < secondWay) return
      this.begin()
    }
    this.scroller.dragBy(-movement)
  }

  end(velocity: number): void {
    if (this.isMoving) this.scroller.endDrag(-velocity)
    this.isMoving = false
    this.pending = 0
  }

  /** A wheel says nothing when it stops. */
  turn(distance: number): void {
    if (distance === 0) return
    // Zooming ends it.
    if (!this.quiet || !this.scroller.isScrolling) this.begin()
    clearTimeout(this.quiet)
    this.quiet = setTimeout(() => this.stopWheel(), wheelPause)
    const { min, max, offset } = this.scroller
    this.scroller.dragBy(Math.min(max, Math.max(min, offset + distance)) - offset)
  }

  stopWheel(): void {
    if (!this.quiet) return
    clearTimeout(this.quiet)
    this.quiet = undefined
    this.end(0)
  }
}

const stepsOfKeys: Record<string, number> = {
  ArrowRight: 1,
  ArrowUp: 1,
  ArrowLeft: -1,
  ArrowDown: -1,
  PageUp: 8,
  PageDown: -8,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
}

/** What lies so many steps of the tools further on, in pixels, or at one end of the song. */
function placeAfter(steps: number, { horizontal, viewport, shown, pixelsPerBeat }: Timeline): number {
  const { tempo, trackRegions } = shown.project
  if (steps === Number.POSITIVE_INFINITY) {
    const end = Math.max(tempo.startBeat, ...trackRegions.map(({ endBeat }) => endBeat))
    return (end - tempo.startBeat) * pixelsPerBeat
  }
  // Where a step is less than what scrolling rests on, it would go back again.
  const step = Math.max(toolSnapResolution(viewport, tempo), snapResolution(viewport, tempo))
  return horizontal.destination + steps * step * pixelsPerBeat
}

/** Answers whether it counts. */
const click = (control: Element): boolean =>
  control.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }))

interface Ways {
  readonly time: Way
  readonly tracks: Way
}

/** What fingers do: they scroll, hold what still moves, and otherwise tap what lies below them, but for controls. */
function createGestures(
  element: HTMLElement,
  timeline: Timeline,
  { time, tracks }: Ways,
  input: TimelineInput,
  signal: AbortSignal,
): Gestures {
  const scrollers = [timeline.horizontal, timeline.tracks.scroller]
  const toFrame = (point: Point): Point => {
    const { left, top } = element.getBoundingClientRect()
    return { x: point.x - left, y: point.y - top }
  }
  const letGo = () => {
    for (const scroller of scrollers) if (scroller.isHeld) void scroller.settle()
  }
  let down: Point = { x: 0, y: 0 }
  let control: Element | null = null
  const notice = ({ target }: Event) => {
    control = (target as Element).closest('button')
  }
  element.addEventListener('pointerdown', notice, { signal })
  return new Gestures({
    onDown(point) {
      down = point
      time.stopWheel()
      tracks.stopWheel()
      for (const scroller of scrollers) if (scroller.isScrolling) scroller.hold()
    },
    onNothing() {
      time.end(0)
      letGo()
    },
    onRest() {
      const isPressed = control?.matches('[data-handle]') && click(control)
      // What the handle has opened follows the finger: the song doesn't lead the timeline meanwhile.
      if (isPressed) time.begin()
      return isPressed === true
    },
    onTap(point) {
      if (scrollers.some(({ isHeld }) => isHeld)) letGo()
      else if (!control) input.onTap(toFrame(point))
    },
    onLongPress(point) {
      const isTaken = !control && input.onLongPress(toFrame(point))
      if (isTaken) letGo()
      return isTaken
    },
    onDragStart(point) {
      const isThroughTime = Math.abs(point.x - down.x) >= Math.abs(point.y - down.y)
      if (isThroughTime || timeline.isEditorOpen) time.begin()
      else tracks.begin()
    },
    onDrag({ x, y }) {
      time.drag(x)
      if (!timeline.isEditorOpen) tracks.drag(y)
    },
    onDragEnd({ x, y }) {
      time.end(x)
      tracks.end(y)
      letGo()
    },
  })
}

function turnWheel(event: WheelEvent, timeline: Timeline, { time, tracks }: Ways, gestures: Gestures): void {
  // With the control key it is a pinch.
  if (event.ctrlKey) return
  event.preventDefault()
  if (gestures.isDown) return
  const scale = event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? 1 : wheelLine
  const isTurned = event.shiftKey && event.deltaX === 0
  time.turn((isTurned ? event.deltaY : event.deltaX) * scale)
  if (!timeline.isEditorOpen && !isTurned) tracks.turn(event.deltaY * scale)
}

async function pressKey(
  event: KeyboardEvent,
  timeline: Timeline,
  { time }: Ways,
  gestures: Gestures,
): Promise<void> {
  const { key, target, ctrlKey, metaKey, altKey } = event
  if ((target as Element).getAttribute('role') !== 'slider' || ctrlKey || metaKey || altKey) return
  const steps = stepsOfKeys[key]
  if (steps === undefined) return
  event.preventDefault()
  await timeline.arrival
  const { horizontal } = timeline
  if (horizontal.isAttached && !gestures.isDown) time.turn(placeAfter(steps, timeline) - horizontal.offset)
}

/** Lets fingers, wheels and the keys of a slider in it scroll the timeline freely, or only through time while an editor is open. */
export function connectTimeline(element: HTMLElement, timeline: Timeline, input: TimelineInput): () => void {
  const { horizontal } = timeline
  const { scroller: vertical } = timeline.tracks
  const ways: Ways = { time: new Way(horizontal), tracks: new Way(vertical) }
  const connection = new AbortController()
  const { signal } = connection
  const gestures = createGestures(element, timeline, ways, input, signal)
  const disconnect = connectGestures(element, gestures)
  const turn = (event: WheelEvent) => turnWheel(event, timeline, ways, gestures)
  element.addEventListener('wheel', turn, { passive: false, signal })
  const press = (event: KeyboardEvent) => void pressKey(event, timeline, ways, gestures)
  element.addEventListener('keydown', press, { signal })
  horizontal.isAttached = vertical.isAttached = true

  return () => {
    horizontal.isAttached = vertical.isAttached = false
    connection.abort()
    ways.time.stopWheel()
    ways.tracks.stopWheel()
    disconnect()
    for (const scroller of [horizontal, vertical]) scroller.jumpTo(scroller.offset)
  }
}
