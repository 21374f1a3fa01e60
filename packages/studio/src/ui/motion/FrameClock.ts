/** Where animations get their frames from. All times are in milliseconds. */
export interface FrameClock {
  readonly now: number
  /** The user asks for little motion: whatever would move arrives at once. */
  readonly reducesMotion: boolean
  /** Calls back before the next frame is drawn, with that frame's time. Answers how to call it off. */
  onNextFrame(callback: (time: number) => void): () => void
}

const reduced = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)')

type Step = (time: number) => void

/** Steps of one frame. One that fails does not stop the others. */
class Steps {
  private waiting = new Set<Step>()

  add(step: Step): () => void {
    const frame = this.waiting
    const entry: Step = (time) => step(time)
    frame.add(entry)
    askForFrame()
    return () => frame.delete(entry)
  }

  /** What steps add during the run waits for the next one. */
  run(time: number): void {
    const due = this.waiting
    this.waiting = new Set()
    for (const step of due) {
      try {
        step(time)
      } catch (error) {
        reportError(error)
      }
    }
  }
}

const movements = new Steps()
const paintings = new Steps()
let isAsked = false

function askForFrame(): void {
  if (isAsked) return
  isAsked = true
  requestAnimationFrame((time) => {
    isAsked = false
    movements.run(time)
    paintings.run(time)
  })
}

export const displayClock: FrameClock = {
  get now() {
    return performance.now()
  },
  get reducesMotion() {
    return reduced?.matches ?? false
  },
  onNextFrame: (callback) => movements.add(callback),
}

/**
 * Calls back once all that `displayClock` moves has moved, in the present frame if that is still to come:
 * what is painted then shows the same moment as the rest of the page. Answers how to call it off.
 */
export const afterMovements = (paint: () => void): (() => void) => paintings.add(paint)
