/*
 * Holds what is known of one plug-in as a value and carries it to and from JSON. Reading passes
 * each field through a codec for its type, while writing copies the fields under the same names,
 * so the two methods must change together when a field is added. A further getter sorts plug-ins
 * into effects and others by their category.
 */
import { flag, integer, number, optional, text } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'

const optionalText = optional(text)

/** An audio plug-in that a scan of the device found. */
export class PluginDescription extends valueData<{
  name: string
  /** Such as "VST3". */
  format: string
  manufacturer?: string | undefined
  category?: string | undefined
  version?: string | undefined
  identifier: string
  filePath?: string | undefined
  /** Makes sound from notes. */
  isInstrument: boolean
  numInputChannels: number
  numOutputChannels: number
  uniqueId: number
  lastFileModTime: number
}>() {
  /**
   * Every key is read under the name that toJson writes.
   */
  static fromJson(json: JsonObject): PluginDescription {
    return new PluginDescription({
      name: text.read(json.name),
      format: text.read(json.format),
      manufacturer: optionalText.read(json.manufacturer),
      category: optionalText.read(json.category),
      version: optionalText.read(json.version),
      identifier: text.read(json.identifier),
      filePath: optionalText.read(json.filePath),
      isInstrument: flag.read(json.isInstrument),
      numInputChannels: integer.read(json.numInputChannels),
      numOutputChannels: integer.read(json.numOutputChannels),
      uniqueId: integer.read(json.uniqueId),
      lastFileModTime: number.read(json.lastFileModTime),
    })
  }

  /**
   * Absent optional fields are written as null, so the object has the same twelve keys for every
   * plug-in.
   */
  toJson(): JsonObject {
    return {
      name: this.name,
      format: this.format,
      manufacturer: this.manufacturer ?? null,
      category: this.category ?? null,
      version: this.version ?? null,
      identifier: this.identifier,
      filePath: this.filePath ?? null,
      isInstrument: this.isInstrument,
      numInputChannels: this.numInputChannels,
      numOutputChannels: this.numOutputChannels,
      uniqueId: this.uniqueId,
      lastFileModTime: this.lastFileModTime,
    }
  }

  get isEffect(): boolean {
    // Case is ignored, so "Generator" is ruled out as "generator" is. A plug-in without a category
    // becomes the empty string, which is not in the list, and counts as an effect unless it is an
    // instrument.
    return !this.isInstrument && !['generator', 'midieffects'].includes(this.category?.toLowerCase() ?? '')
  }
}
