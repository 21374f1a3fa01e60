import { Origins } from '@quavella/qapirequest/Origins'
import {
  dictionary,
  flag,
  integer,
  list,
  type MembersOf,
  number,
  object,
  optional,
  or,
  type ReadBy,
  record,
  text,
} from '@quavella/qutils/codecs'
import { data } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'
import type * as wire from '../contract/catalogue.ts'
import { presetCalls } from '../contract/catalogue.ts'
import { pathTo } from '../contract/pathTo.ts'

/** Categories of older presets and their names today, applied in this order. */
const categories = [
  ['Strings/', 'Orchestral/'],
  ['Brass and Woodwinds/', 'Orchestral/'],
  ['Drums/', 'Drums & Machines/'],
  ['Keyboards/', 'Keys/'],
  ['Voice and Mic/', 'Voice & Mic/'],
  ['Guitar and Bass/808', 'Bass & 808s/808'],
  ['Guitar and Bass/Acoustic', 'Guitar/Acoustic'],
  ['Guitar and Bass/Bass - Acoustic', 'Bass & 808s/Bass - Acoustic'],
  ['Guitar and Bass/Bass - Electric', 'Bass & 808s/Bass - Electric'],
  ['Guitar and Bass/Bass - Kick (808)', 'Bass & 808s/Bass - Kick (808)'],
  ['Guitar and Bass/Bass - Synth', 'Bass & 808s/Bass - Synth'],
  ['Guitar and Bass/Guitar Chords', 'Guitar/Guitar Chords'],
  ['Guitar and Bass/Jazz', 'Guitar/Jazz'],
  ['Guitar and Bass/Pop', 'Guitar/Pop'],
  ['Guitar and Bass/Rock', 'Guitar/Rock'],
] as const

const translateCategories = (name: string): string =>
  categories.reduce((translated, [old, today]) => translated.replace(old, today), name)

const members = record({
  id: optional(text),
  name: or(text, ''),
  created: or(integer, 0),
  statusString: or(text, ''),
  /** Whether it can be listened to before it is chosen. */
  preview: or(flag, false),
  engine: optional(text),
  channelParams: optional(object),
  engineParams: optional(dictionary(optional(number))),
  quickControls: optional(list(object)),
  sampledInstrumentId: optional(text),
  publishedAt: or(integer, 0),
} satisfies MembersOf<wire.Preset1>)

/** The fields of a preset as plain data, which may pass between threads. */
export type PresetRecord = ReadBy<typeof members>

export function readPresetRecord(json: JsonObject): PresetRecord {
  const preset = members.read(json)
  return { ...preset, name: translateCategories(preset.name) }
}

/** A preset as the service has it. Times are milliseconds since the epoch, 0 when unknown. */
export class Preset1 extends data<PresetRecord>() {
  static fromJson(json: JsonObject): Preset1 {
    return new Preset1(readPresetRecord(json))
  }

  /** Without the time of creation, which is the service's to know. */
  toMap(): JsonObject {
    const { created, ...map } = members.write(this) as JsonObject
    return map
  }

  withoutSoloMute(): Preset1 {
    return this.copy({ channelParams: { ...this.channelParams, soloed: 0, muted: 0 } })
  }

  /** What stands before the second slash of the name; empty when there is none. */
  get categoryPath(): string {
    return /^[^/]*\/[^/]*(?=\/)/.exec(this.name)?.[0] ?? ''
  }

  /** The category path in its parts, and the short name. */
  get nameParts(): readonly string[] {
    const { categoryPath, name } = this
    return [...categoryPath.split('/'), categoryPath ? name.slice(categoryPath.length + 1) : name]
  }

  getPreviewUrl(): string | undefined {
    if (!this.preview || this.id === undefined) return undefined
    return Origins.web + pathTo(presetCalls.preview.path, { presetId: this.id })
  }
}
