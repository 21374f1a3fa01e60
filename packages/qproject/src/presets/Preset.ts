import { list, number, object, optional, text } from '@quavella/qutils/codecs'
import { data } from '@quavella/qutils/data'
import { encodeJson, type JsonObject } from '@quavella/qutils/json'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { ChannelSettings } from '../channels/ChannelSettings.ts'
import {
  ChannelSettingsMigrator,
  migrateQuickControlsForSettings,
} from '../channels/ChannelSettingsMigrator.ts'
import { QuickControl } from '../channels/QuickControl.ts'
import { type InstrumentProfile, parsePatchText } from '../instruments/InstrumentProfile.ts'
import { PresetMetadata } from './PresetMetadata.ts'
import { TrackPreset } from './TrackPreset.ts'

/** A stored sound for a track or the master: channel settings, perhaps an instrument, and quick controls. */
export class Preset extends data<{
  id: string
  displayName: string
  profile?: InstrumentProfile | undefined
  channelSettings: ChannelSettings
  /** Instrument parameter values by name. */
  siParams: SortedMap<number>
  quickControls: readonly QuickControl[]
  meta?: PresetMetadata | undefined
}>() {
  static readonly empty = new Preset({
    id: '',
    displayName: '',
    channelSettings: ChannelSettings.empty,
    siParams: SortedMap.empty,
    quickControls: [],
  })

  static fromJson(json: JsonObject): Preset {
    if (json.v !== 1) throw new TypeError(`Wrong version, please reload: ${json.v ?? null}`)
    const id = optional(text).read(json.id)
    const displayName = optional(text).read(json.displayName)
    // Empty ones will do: presets outside the catalogue may have no name.
    if (id === undefined || displayName === undefined) {
      throw new TypeError('Presets require id and displayName')
    }
    const siParams = Object.entries(optional(object).read(json.siParams) ?? {})
    return new Preset({
      id,
      displayName,
      profile: parsePatchText(optional(text).read(json.url) ?? ''),
      // Whoever reads the preset finds the same ids for its effects: later edits name them.
      channelSettings: new ChannelSettingsMigrator(json.channelSettings ?? null, id).migrateChannelSettings(),
      siParams: SortedMap.of(siParams.map(([name, value]) => [name, number.read(value)])),
      quickControls: (optional(list(object)).read(json.quickControls) ?? []).map(QuickControl.fromMap),
      meta: PresetMetadata.fromJson(optional(object).read(json.meta) ?? {}),
    })
  }

  toJson(): JsonObject {
    return {
      v: 1,
      id: this.id,
      displayName: this.displayName,
      url: this.profile?.patchText ?? null,
      channelSettings: this.channelSettings.toJson(),
      siParams: Object.fromEntries(this.siParams),
      meta: this.meta?.toJson() ?? null,
      quickControls: this.quickControlsJson,
    }
  }

  override toString(): string {
    return encodeJson(this.toJson())
  }

  get quickControlsJson(): JsonObject[] {
    return this.quickControls.map((control) => control.toMap())
  }

  /** The catalogue's path and the name. */
  get fullName(): string {
    return this.meta?.category ? `${this.meta.category}/${this.displayName}` : this.displayName
  }

  toTrackPreset(): TrackPreset {
    const { id, displayName, quickControls } = this
    return new TrackPreset({ id, displayName, quickControls })
  }

  /** The effects under new ids: those that `newFxIds` gives for the old ones, or fresh ones. */
  newEffectIds(newFxIds: ReadonlyMap<string, string> = new Map()): Preset {
    const { channelSettings } = this
    const fx = channelSettings.fx.map((effect) =>
      effect.copy({ id: newFxIds.get(effect.id) ?? createUuid() }),
    )
    const renamed = channelSettings.copy({ fx })
    return this.copy({
      channelSettings: renamed,
      quickControls: migrateQuickControlsForSettings(channelSettings, renamed, this.quickControls),
    })
  }

  /** Where an audio preview may lie, the best address first; `staticOrigin` is the host of static content. */
  getPreviewUrls(staticOrigin: string): string[] {
    const previewUrl = this.meta?.previewUrl
    return previewUrl ? [`${staticOrigin}/preset/${encodeURIComponent(this.id)}/preview.ogg`, previewUrl] : []
  }

  equals(other: unknown): boolean {
    return other instanceof Preset && other.id === this.id
  }

  /** By category and name; presets outside the catalogue first. */
  compareTo(other: Preset): number {
    const [ours, theirs] = [this, other].map((preset) => preset.meta?.category)
    if (ours !== theirs) {
      if (ours === undefined) return -1
      return theirs === undefined || ours > theirs ? 1 : -1
    }
    if (this.displayName === other.displayName) return 0
    return this.displayName < other.displayName ? -1 : 1
  }
}
