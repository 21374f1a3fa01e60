import type { Pitch } from '@quavella/qpitch/Pitch'
import type { Point } from '../../../ui/gestures/Gestures.ts'
import type { Finger, Fingers } from '../connectFingers.ts'

/** What a finger finds on the step sequencer, and what it can do there. */
export interface StepPlace {
  /** Sounds while the finger rests. */
  readonly pitch: Pitch
  readonly tap?: () => void
  /** Follows a finger that goes sideways, to `x`. */
  readonly drag?: (x: number) => void
  readonly endDrag?: () => void
}

/** Lets a pitch be heard. Answers how to end it. */
export type StartSound = (pitch: Pitch) => () => void

interface HeldFinger extends Point {
  readonly place: StepPlace
  phase: 'waiting' | 'resting' | 'dragging'
  waiting?: ReturnType<typeof setTimeout>
  stopSound?: (() => void) | undefined
}

/** So long a finger may begin to scroll, in milliseconds. Nothing sounds before that is clear. */
const timeToScroll = 100
/** How far a finger strays without going anywhere, in pixels. */
const slop = 8

/** Any number of fingers that tap what they find or drag it sideways. */
export class StepFingers implements Fingers<StepPlace> {
  private readonly startSound: StartSound
  private readonly fingers = new Map<number, HeldFinger>()

  constructor(startSound: StartSound) {
    this.startSound = startSound
  }

  /** A key plays at once; what writes first waits whether the finger scrolls. */
  down({ id, x, y, isTouch }: Finger, place: StepPlace): void {
    this.leave(id)
    const finger: HeldFinger = { place, x, y, phase: 'waiting' }
    this.fingers.set(id, finger)
    if (isTouch && place.tap) finger.waiting = setTimeout(() => this.rest(finger), timeToScroll)
    else this.rest(finger)
  }

  move({ id, x, y }: Finger): void {
    const finger = this.fingers.get(id)
    if (!finger) return
    const { place, phase } = finger
    if (phase !== 'dragging') {
      const [sideways, upright] = [Math.abs(x - finger.x), Math.abs(y - finger.y)]
      if (Math.hypot(sideways, upright) <= slop) return
      if (!place.drag || upright > sideways) {
        this.leave(id)
        return
      }
      this.silence(finger)
      finger.phase = 'dragging'
    }
    place.drag?.(x)
  }

  up(id: number): void {
    const finger = this.fingers.get(id)
    if (!finger) return
    if (finger.phase === 'waiting') this.rest(finger)
    if (finger.phase === 'resting') finger.place.tap?.()
    this.leave(id)
  }

  leave(id: number): void {
    const finger = this.fingers.get(id)
    if (!finger) return
    this.fingers.delete(id)
    this.silence(finger)
    if (finger.phase === 'dragging') finger.place.endDrag?.()
  }

  leaveAll(): void {
    for (const id of this.fingers.keys()) this.leave(id)
  }

  private rest(finger: HeldFinger): void {
    clearTimeout(finger.waiting)
    finger.phase = 'resting'
    finger.stopSound = this.startSound(finger.place.pitch)
  }

  private silence(finger: HeldFinger): void {
    clearTimeout(finger.waiting)
    finger.stopSound?.()
    finger.stopSound = undefined
  }
}
