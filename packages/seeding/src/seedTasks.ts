import { makeInstrument } from './instruments.ts'
import { levelLoop } from './loops/levelLoop.ts'
import { recordLoop } from './loops/recordLoop.ts'
import { matchLoudness } from './matchLoudness.ts'
import { measureInstrument } from './measureInstrument.ts'
import { measureKit } from './measureKit.ts'

/** What takes long, and so is done in many threads at once. */
export const seedTasks = {
  makeInstrument,
  matchLoudness,
  measureInstrument,
  measureKit,
  levelLoop,
  recordLoop,
}
export type SeedTasks = typeof seedTasks
