/*
 * Keeps a type and a reference together as one value, and converts them to and from a JSON object
 * with the same two keys.
 */
import { text } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'

/** Where a piece of content came from. */
export class Origin extends valueData<{ type: string; ref: string }>() {
  static fromJson(json: JsonObject): Origin {
    return new Origin({ type: text.read(json.type), ref: text.read(json.ref) })
  }

  toJson(): JsonObject {
    return { type: this.type, ref: this.ref }
  }
}
