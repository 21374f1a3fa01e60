import { Origins } from '@quavella/qapirequest/Origins'
import { Logger } from '@quavella/qlogger/Logger'
import {
  ChannelSettingsMigrator,
  migrateQuickControls,
} from '@quavella/qproject/channels/ChannelSettingsMigrator'
import { QuickControl } from '@quavella/qproject/channels/QuickControl'
import { Engine } from '@quavella/qproject/instruments/Engine'
import {
  type InstrumentProfile,
  SampledInstrumentProfile,
  SynthInstrumentProfile,
} from '@quavella/qproject/instruments/InstrumentProfile'
import { Preset } from '@quavella/qproject/presets/Preset'
import { PresetMetadata, readPresetStatus } from '@quavella/qproject/presets/PresetMetadata'
import { week } from '@quavella/qutils/durations'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { Preset1 } from '@quavella/qv_api_client/catalogues/Preset1'
import { instrumentFolder } from '@quavella/qv_api_client/contract/catalogue'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'

const logger = new Logger('Preset1ToPreset', { scope: 'ACP' })

/** Presets that came in the fortnight before the app was started are new. */
const newSince = Date.now() - 2 * week

/** How the name of a preset ends that the catalogue puts forward. */
const featured = /\s*\[featured\]$/

/** None when it lacks an id or a name. Effects without an id get the same ones for the same prefix. */
export function toPreset(preset: Preset1, fxIdPrefix = 'abc123'): Preset | undefined {
  const { id, nameParts, categoryPath, created, publishedAt, engineParams } = preset
  const status = readPresetStatus(preset.statusString)
  const name = nameParts.at(-1) ?? ''
  const isFeatured = status !== 'private' && featured.test(name)
  const displayName = isFeatured ? name.replace(featured, '') : name
  if (!id || !displayName) {
    logger.error('Preset requires id and name to be non-empty and non-null')
    return undefined
  }
  const migrator = new ChannelSettingsMigrator(preset.channelParams ?? null, fxIdPrefix)
  const channelSettings = migrator.migrateChannelSettings()
  const quickControls = (preset.quickControls ?? []).map(QuickControl.fromMap)
  return new Preset({
    id,
    displayName,
    profile: profileOf(preset),
    channelSettings,
    siParams: SortedMap.of(
      Object.entries(engineParams ?? {}).flatMap(([param, value]) =>
        value === undefined ? [] : [[param, value]],
      ),
    ),
    quickControls: migrateQuickControls(quickControls, channelSettings),
    meta: new PresetMetadata({
      category: categoryPath,
      status,
      isNew: Math.max(created, publishedAt) > newSince,
      isFeatured,
      previewUrl: preset.getPreviewUrl(),
    }),
  })
}

/** The instrument's address lies on this service, whatever host the catalogue was read from. */
function profileOf({ id, engine: engineId, sampledInstrumentId }: Preset1): InstrumentProfile | undefined {
  const engine = Engine.fromId(engineId ?? '')
  if (!engine) return undefined
  if (!engine.isSampled) return new SynthInstrumentProfile({ engine, name: id })
  if (!sampledInstrumentId) return undefined
  const patchUrl = Origins.web + pathTo(instrumentFolder, { instrumentId: sampledInstrumentId })
  return new SampledInstrumentProfile({ engine, patchUrl, instrumentId: sampledInstrumentId })
}

export function toPreset1(preset: Preset): Preset1 {
  const { id, fullName, profile, channelSettings, siParams, quickControlsJson, meta } = preset
  return new Preset1({
    id,
    name: meta?.isFeatured ? `${fullName} [featured]` : fullName,
    created: 0,
    publishedAt: 0,
    statusString: meta?.status ?? 'private',
    preview: meta?.previewUrl !== undefined,
    engine: profile?.engine.id,
    channelParams: { ...channelSettings.toJson(), soloed: 0, muted: 0 },
    engineParams: Object.fromEntries(siParams),
    quickControls: quickControlsJson,
    sampledInstrumentId: profile instanceof SampledInstrumentProfile ? profile.instrumentId : undefined,
  })
}
