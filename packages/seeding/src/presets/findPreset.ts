/*
 * Finds the one preset that a short name means, and throws where none or several fit.
 */
import type { SeedPreset } from '@quavella/service/catalogue/Seed'

/** By the last part of its name. */
export function findPreset(presets: readonly SeedPreset[], name: string): SeedPreset {
  // The slash demands the whole last part: "Grand" doesn't find "Keys/Pianos/Concert Grand".
  const found = presets.filter((preset) => preset.name.endsWith(`/${name}`))
  if (found.length !== 1) throw new Error(`${found.length} presets are called "${name}"`)
  return found[0] as SeedPreset
}
