/** Where animations get their frames from. All times are in milliseconds. */
export interface FrameClock {
  readonly now: number
  /** The user asks for little motion: whatever would move arrives at once. */
  readonly reducesMotion: boolean
  /** Calls back before the next frame is drawn, with that frame's time. Answers how to call it off. */
  onNextFrame(callback: (time: number) => void): () => void
}

const reduced = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)')

export const displayClock: FrameClock = {
  get now() {
    return performance.now()
  },
  get reducesMotion() {
    return reduced?.matches ?? false
  },
  onNextFrame(callback) {
    const request = requestAnimationFrame(callback)
    return () => cancelAnimationFrame(request)
  },
}
