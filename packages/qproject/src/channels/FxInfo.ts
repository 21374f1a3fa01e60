/*
 * Holds one effect with its control values and takes it from JSON and back. Reading is strict
 * about the id, the name and the type of each value. Changing a control gives a new object, so the
 * chain has to be given that one in place of the old.
 */
import { number, object, optional, text } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'
import { SortedMap } from '@quavella/qutils/SortedMap'

/** One effect of an insert chain. */
export class FxInfo extends valueData<{
  /** Parameter paths, quick controls and automations name the effect by it. */
  id: string
  /** The kind of effect: the id of its definition. */
  name: string
  /** By control name. */
  params: SortedMap<number>
  displayName?: string | undefined
  pluginId?: string | undefined
}>() {
  static fromJson(json: JsonObject): FxInfo {
    const [id, name] = [optional(text).read(json.id), optional(text).read(json.name)]
    if (id === undefined || name === undefined) {
      throw new TypeError(
        `Map passed to create FX Info was missing id (${id ?? null}) or name (${name ?? null})`,
      )
    }
    // Values are not converted: `{ mix: '1' }` throws a TypeError.
    const controls = Object.entries(object.read(json.controls))
    return new FxInfo({
      id,
      name,
      params: SortedMap.of(controls.map(([control, value]) => [control, number.read(value)])),
      displayName: optional(text).read(json.displayName),
      pluginId: optional(text).read(json.pluginId),
    })
  }

  /**
   * The two optional names are left out when undefined, where ChannelSettings would write null.
   */
  toJson(): JsonObject {
    const { id, name, params, displayName, pluginId } = this
    return {
      name,
      id,
      controls: Object.fromEntries(params),
      ...(displayName !== undefined && { displayName }),
      ...(pluginId !== undefined && { pluginId }),
    }
  }

  setParamValue(control: string, value: number): FxInfo {
    return this.copy({ params: this.params.set(control, value) })
  }
}
