import { pause } from './VirtualStudio.ts'

/** Milliseconds. An app that stands in for another one waits for 3 seconds at most, and sends the notes first. */
const quiet = 6000

/** Whether the apps leave a song alone when nobody does anything, within a minute. */
export async function comesToRest(countEntries: () => number): Promise<boolean> {
  for (let tries = 0; tries < 10; tries++) {
    const count = countEntries()
    await pause(quiet)
    if (countEntries() === count) return true
  }
  return false
}
