import { basses } from './basses.ts'
import { amps, masters, voices } from './chains.ts'
import { drums } from './drums.ts'
import { guitars } from './guitars.ts'
import { keys } from './keys.ts'
import { orchestral } from './orchestral.ts'
import { recordings, samplers } from './others.ts'
import type { PresetDraft } from './PresetDraft.ts'
import { synths } from './synths.ts'

/** By the names of their files. Those that others are heard with come first. */
export const allPresets: Readonly<Record<string, readonly PresetDraft[]>> = {
  recordings,
  drums,
  keys,
  guitars,
  basses,
  orchestral,
  synths,
  samplers,
  voices,
  amps,
  masters,
}
