/*
 * Maps a running job between its snake_case stored form and typed fields. The extra data is itself
 * encoded as text, so it is decoded on reading and encoded again on writing.
 */
import { number, object } from '@quavella/qutils/codecs'
import { data } from '@quavella/qutils/data'
import { decodeWithExtraLogs, encodeJson, type Json, type JsonObject } from '@quavella/qutils/json'

export type ProcessContext = 'TRANSCRIPT' | 'NONE'

/** A job of the service that works on the project, such as a transcription. */
export class ActiveProcess extends data<{
  id: string
  asyncProcessKey: string
  processContext: ProcessContext
  estimatedDurationInSeconds: number
  optionalData: JsonObject
}>() {
  /**
   * A missing id or key becomes the text "null" instead of failing, and any context but TRANSCRIPT
   * counts as NONE.
   */
  static fromMap(json: JsonObject): ActiveProcess {
    return new ActiveProcess({
      id: String(json.id ?? null),
      asyncProcessKey: String(json.async_process_key ?? null),
      processContext: json.process_context === 'TRANSCRIPT' ? 'TRANSCRIPT' : 'NONE',
      estimatedDurationInSeconds: number.read(json.estimated_duration_in_seconds),
      optionalData: readOptionalData(json.optional_data),
    })
  }

  toInternalJson(): JsonObject {
    return {
      id: this.id,
      async_process_key: this.asyncProcessKey,
      process_context: this.processContext,
      estimated_duration_in_seconds: this.estimatedDurationInSeconds,
      optional_data: encodeJson(this.optionalData),
    }
  }

  /**
   * Two reports of one job are equal even if their estimates differ.
   */
  equals(other: unknown): boolean {
    return other instanceof ActiveProcess && other.id === this.id
  }
}

/** The data travels as a JSON text inside the JSON. */
function readOptionalData(json: Json | undefined): JsonObject {
  // Missing data becomes the text "null", which decodes to null and gives an empty object. An
  // object that was not encoded turns into "[object Object]", which is no JSON, and throws.
  const decoded = decodeWithExtraLogs(String(json ?? null))
  return decoded === null ? {} : object.read(decoded)
}
