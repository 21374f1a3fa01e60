import type { Clock } from '../../time/Clock.ts'

/** Seconds; it bounds the memory that a delay takes. No delay offers more. */
export const longestEcho = 5.4

/** Times are seconds or beats. What is too long is halved until it fits, which keeps it in time. */
export function secondsOf(time: number, inBeats: boolean, clock: Clock): number {
  let seconds = inBeats ? time / clock.beatsPerSecond : time
  while (seconds > longestEcho) seconds /= 2
  return seconds
}
