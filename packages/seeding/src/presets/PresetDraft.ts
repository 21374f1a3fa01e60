import type { SeedPreset } from '@quavella/service/catalogue/Seed'
import type { Effect } from './effects.ts'
import type { PhraseName } from './phrases.ts'

/** A preset before its loudness has been measured. */
export interface PresetDraft {
  readonly id: string
  readonly name: string
  readonly engine?: NonNullable<SeedPreset['engine']>
  readonly instrument?: string
  readonly params?: Readonly<Record<string, number>>
  readonly effects?: readonly Effect[]
  readonly phrase: PhraseName
  /** For presets of effects only: whose instrument is heard through them. */
  readonly playedBy?: string
  /** LU above or below the others. */
  readonly louder?: number
  /** Gives its sound back as it came. */
  readonly isUntouched?: boolean
  readonly isHidden?: true
}

type Params = Readonly<Record<string, number>>

const idOf = (name: string) =>
  name
    .toLowerCase()
    .replace(/&/g, 'and')
    .replace(/[^a-z0-9]+/g, '-')

/** Presets of one group, named by their last part; `fixed` gives those ids that the app asks for. */
export function group(category: string, phrase: PhraseName, fixed: Readonly<Record<string, string>> = {}) {
  const draft = (name: string, rest: Omit<PresetDraft, 'id' | 'name' | 'phrase'>): PresetDraft => ({
    id: fixed[name] ?? idOf(`${category}/${name}`),
    name: `${category}/${name}`,
    phrase,
    ...rest,
  })
  return {
    sampled: (name: string, instrument: string, params: Params = {}, effects: readonly Effect[] = []) =>
      draft(name, { engine: 'sampler1', instrument, params, effects }),
    gliding: (name: string, instrument: string, params: Params = {}, effects: readonly Effect[] = []) =>
      draft(name, { engine: 'bass808', instrument, params, effects }),
    synth84: (name: string, params: Params, effects: readonly Effect[] = []) =>
      draft(name, { engine: 'synth84', params, effects }),
    synth78: (name: string, params: Params, effects: readonly Effect[] = []) =>
      draft(name, { engine: 'synth78', params, effects }),
    effects: (name: string, playedBy: string, effects: readonly Effect[], louder = 0) =>
      draft(name, { playedBy, effects, louder }),
  }
}
