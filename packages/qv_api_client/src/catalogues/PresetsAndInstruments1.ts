import { type Codec, list, object, optional, type ReadBy, record, text } from '@quavella/qutils/codecs'
import type { Json } from '@quavella/qutils/json'
import { type PresetRecord, readPresetRecord } from './Preset1.ts'
import { isPresetValid } from './PresetValidator.ts'

const statuses = ['private', 'pending', 'published', 'deleted', 'suspended'] as const
type SampledInstrumentStatus = (typeof statuses)[number]

/** Whatever is none of them counts as private. */
const status: Codec<SampledInstrumentStatus> = {
  write: (status) => status,
  read: (json) => statuses.find((status) => status === json) ?? 'private',
}

const sampledInstrument1 = record({
  id: optional(text),
  name: optional(text),
  statusString: status,
  assetsUrl: optional(text),
})
export type SampledInstrument1 = ReadBy<typeof sampledInstrument1>

/** A view of the preset catalogue as plain data, which may pass between threads. */
export interface PresetsAndInstrumentsRecord {
  readonly presets: readonly PresetRecord[]
  readonly instruments: readonly SampledInstrument1[]
}

/** Leaves out presets that cannot be used. */
export function readPresetsAndInstruments(json: Json): PresetsAndInstrumentsRecord {
  const { presets, instruments } = object.read(json)
  return {
    presets: list(object).read(presets).filter(isPresetValid).map(readPresetRecord),
    instruments: list(sampledInstrument1).read(instruments),
  }
}
