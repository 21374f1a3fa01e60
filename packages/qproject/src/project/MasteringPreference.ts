import { valueData } from '@quavella/qutils/data'

const masteringTypes = ['none', 'standard', 'live'] as const
export type MasteringType = (typeof masteringTypes)[number]

const masteringFxPresets = [
  'none',
  'classic',
  'soft',
  'podcast',
  'cassette',
  'cranked',
  'louder',
  'punchy',
  'subBoosted',
] as const
export type MasteringFxPreset = (typeof masteringFxPresets)[number]

/** The mastering mode of the project's mix and its sound. */
export class MasteringPreference extends valueData<{
  masteringType: MasteringType
  masteringPreset: MasteringFxPreset
}>() {
  static readonly default = MasteringPreference.fromType(undefined, undefined)

  /** Names that are missing or unknown fall back to the default. */
  static fromType(type: string | undefined, preset: string | undefined): MasteringPreference {
    return new MasteringPreference({
      masteringType: masteringTypes.find((name) => name === type) ?? 'standard',
      masteringPreset: masteringFxPresets.find((name) => name === preset) ?? 'none',
    })
  }
}
