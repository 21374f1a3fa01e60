import {
  ChannelParamPath,
  FxParamPath,
  type ParamPath,
  SoftwareInstrumentParamPath,
} from '@quavella/qparam/ParamPath'
import { list, object } from '@quavella/qutils/codecs'
import type { Json, JsonObject } from '@quavella/qutils/json'
import { parseInteger } from '@quavella/qutils/numbers'
import { md5 } from 'js-md5'
import { ChannelSettings } from './ChannelSettings.ts'
import type { QuickControl } from './QuickControl.ts'

/** An old control's value; 0 when there is none. */
type OldControl = (name: string) => number

const effect = (name: string, controls: JsonObject = {}): JsonObject => ({ name, controls })

/** What stands in place of effects that no longer exist. */
const replacements: Record<string, (old: OldControl) => JsonObject[]> = {
  drumampfx: (old) => [effect('roomfx', { type: 0, level: old('room') }), effect('basicampfx')],
  synth78ampfx: () => [effect('basicampfx')],
  synthbassampfx: (old) => [effect('basicampfx', { bass: old('bass'), treble: old('treble') })],
  synthampfx: (old) => [
    effect('stereodelayfx', { mix: old('delay') }),
    effect('basicampfx', { treble: old('tone') }),
  ],
  pianoampfx: (old) => [effect('basicampfx', { treble: old('tone') })],
  keyboardampfx: (old) => [
    effect('tremolofx', { rate: 4.575, depth: old('tremolo') }),
    effect('brighterfx', { level: (old('tone') / 28) * 18 }),
    effect('guitarampfx', {
      bass: 0.625,
      mid: 0.65,
      treble: 0.46,
      drive: old('drive') * 52 - 12,
      presence: old('tone'),
    }),
  ],
  organampfx: (old) => [
    effect('organchorusfx'),
    effect('rotaryfx', { rate: 0.8 }),
    effect('guitarampfx', {
      bass: 0.7,
      mid: 0.65,
      treble: old('tone'),
      drive: old('drive'),
      presence: 0.1,
    }),
  ],
  backingtrackampfx: (old) => [effect('basicampfx', { treble: old('treble'), bass: old('bass') })],
  multibandcompressorfx: () => [],
}

function replaceOldEffect(stored: JsonObject): JsonObject[] {
  const { name, controls } = stored
  if (name === 'pingpongfx') return [{ name: 'stereodelayfx', ...(controls !== undefined && { controls }) }]
  const replace = typeof name === 'string' && Object.hasOwn(replacements, name) && replacements[name]
  if (!replace) return [stored]
  const old = (controls ?? {}) as Record<string, number>
  return replace((control) => old[control] ?? 0)
}

const lowBytes = (text: string) =>
  Uint8Array.from({ length: text.length }, (_, index) => text.charCodeAt(index))

/** Brings stored channel settings of any age to the present form. */
export class ChannelSettingsMigrator {
  readonly settings: JsonObject
  private readonly fxIdPrefix: string

  /** Effects without an id get one derived from the prefix: the same each time, since paths refer to it. */
  constructor(stored: Json, fxIdPrefix: string) {
    const decoded: Json = typeof stored === 'string' ? JSON.parse(stored) : stored
    // The oldest form is the bare chain.
    this.settings = Array.isArray(decoded) ? { v: 1, volume: 0, pan: 0.5, fx: decoded } : object.read(decoded)
    this.fxIdPrefix = fxIdPrefix
  }

  /** The settings in the present JSON form. */
  migrateChannelSettingsOld(): JsonObject {
    const { settings } = this
    if (settings.v !== 1) throw new TypeError('Old app version, please reload')
    return {
      ...settings,
      // Where they are missing, and then behind the others.
      ...{ muted: 0, soloed: 0, fxBypassed: 0, sends: [], ...settings },
      fx: list(object).read(settings.fx).flatMap(replaceOldEffect).map(this.complete),
    }
  }

  migrateChannelSettings(): ChannelSettings {
    return ChannelSettings.fromJson(this.migrateChannelSettingsOld())
  }

  private readonly complete = (stored: JsonObject, index: number): JsonObject => ({
    ...stored,
    id: stored.id ?? md5(lowBytes(`${this.fxIdPrefix}-fx-${index}`)),
    controls: stored.controls ?? {},
  })
}

/** Quick controls whose paths name effects by their place in the chain get paths by id; lost ones are dropped. */
export const migrateQuickControls = (
  quickControls: readonly QuickControl[],
  settings: ChannelSettings,
): QuickControl[] => follow(quickControls, new Map(), settings)

/** The quick controls of a chain whose effects, at the same places, got new ids. */
export function migrateQuickControlsForSettings(
  oldSettings: ChannelSettings,
  newSettings: ChannelSettings,
  quickControls: readonly QuickControl[],
): QuickControl[] {
  if (oldSettings.fx.length !== newSettings.fx.length) throw new RangeError('The chains differ in length')
  const newIds = new Map(
    oldSettings.fx.map(({ id }, index) => [id, (newSettings.fx[index] as { id: string }).id]),
  )
  return follow(quickControls, newIds, newSettings)
}

const follow = (
  quickControls: readonly QuickControl[],
  newIds: ReadonlyMap<string, string>,
  settings: ChannelSettings,
): QuickControl[] =>
  quickControls.flatMap((control) => {
    const selector = followSelector(control.selector, newIds, settings)
    return selector ? [control.copy({ selector })] : []
  })

function followSelector(
  selector: ParamPath,
  newIds: ReadonlyMap<string, string>,
  settings: ChannelSettings,
): ParamPath | undefined {
  if (selector instanceof FxParamPath) {
    const newId = newIds.get(selector.fxId)
    return newId === undefined ? selector : new FxParamPath(newId, selector.paramName)
  }
  if (selector instanceof ChannelParamPath || selector instanceof SoftwareInstrumentParamPath) return selector
  return findByIndex(selector, settings)
}

/** The old form of a path: effect name, which of the effects with that name, parameter name. */
function findByIndex(selector: ParamPath, settings: ChannelSettings): FxParamPath | undefined {
  const index = selector.getPartOrEmpty(1)
  const named = settings.fx.filter(({ name }) => name === selector.top)
  const found = /^\d+$/.test(index) ? named[parseInteger(index)] : undefined
  return found && new FxParamPath(found.id, selector.getPartOrEmpty(2))
}
