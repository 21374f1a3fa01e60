/*
 * Judges the raw JSON of a preset against a table of field checks, before the preset is converted.
 */
import { Log } from '@quavella/qlogger/Log'
import type { Json, JsonObject } from '@quavella/qutils/json'
import type { InstrumentEngine, Preset1 } from '../contract/catalogue.ts'

/**
 * Typed as `unknown` so that `includes` takes whatever the JSON holds, while `satisfies` still
 * checks the names.
 */
const samplers: readonly unknown[] = ['sampler1', 'bass808'] satisfies InstrumentEngine[]
const synths: readonly unknown[] = ['synth78', 'synth84'] satisfies InstrumentEngine[]

const isNonEmptyText = (value: unknown) => typeof value === 'string' && value !== ''

/**
 * Each check also gets the whole preset, since one field can depend on another: `sampler1` needs a
 * `sampledInstrumentId`, `synth84` does not.
 */
const fieldValidations: readonly [
  key: keyof Preset1,
  isValid: (value: Json | undefined, preset: JsonObject) => boolean,
][] = [
  ['id', isNonEmptyText],
  ['name', isNonEmptyText],
  ['engine', (engine) => !engine || samplers.includes(engine) || synths.includes(engine)],
  [
    'channelParams',
    (params) => typeof params === 'object' && params !== null && Object.keys(params).length > 0,
  ],
  ['sampledInstrumentId', (id, { engine }) => !samplers.includes(engine) || isNonEmptyText(id)],
]

/** Whether a preset of the catalogue can be used; each field that spoils it is logged. */
export function isPresetValid(preset: JsonObject): boolean {
  // Filters instead of stopping at the first failure, so that each bad field gets its own warning.
  const spoiled = fieldValidations.filter(([key, isValid]) => !isValid(preset[key], preset))
  for (const [key] of spoiled) {
    const value = preset[key]
    Log.warn(
      `Invalid field on preset detected, discarding preset ${preset.id}. Invalid key/value: ${key}:${JSON.stringify(value)} with type ${typeof value}`,
    )
  }
  return spoiled.length === 0
}
