import { easeOutQuad } from '../../../../ui/motion/curves.ts'

interface Transition {
  from: number
  target: number
  start: number
  frame: number
}

/** Lets what a painter paints go over from one value to the next, though the painter remembers nothing. */
export class Transitions {
  private readonly transitions = new Map<string, Transition>()
  private frame = 0
  private now = 0
  /** Something is on its way: paint another frame. */
  isMoving = false

  /** Forgets what the last frame didn't ask for. */
  beginFrame(now: number): void {
    for (const [name, { frame }] of this.transitions) {
      if (frame < this.frame) this.transitions.delete(name)
    }
    this.frame++
    this.now = now
    this.isMoving = false
  }

  /** The value that is on its way to `target`. What is new is there at once. */
  follow(name: string, target: number, duration: number): number {
    let transition = this.transitions.get(name)
    if (!transition) {
      transition = { from: target, target, start: Number.NEGATIVE_INFINITY, frame: this.frame }
      this.transitions.set(name, transition)
    }
    if (target !== transition.target) {
      transition.from = this.valueOf(transition, duration)
      transition.target = target
      transition.start = this.now
    }
    transition.frame = this.frame
    if (this.now - transition.start < duration) this.isMoving = true
    return this.valueOf(transition, duration)
  }

  private valueOf({ from, target, start }: Transition, duration: number): number {
    const share = (this.now - start) / duration
    return share >= 1 ? target : from + (target - from) * easeOutQuad(share)
  }
}
