import { text } from '@quavella/qutils/codecs'
import { data } from '@quavella/qutils/data'
import { sameFields } from '@quavella/qutils/equals'
import type { JsonObject } from '@quavella/qutils/json'

/** Where a piece of content came from. */
export class Origin extends data<{ type: string; ref: string }>() {
  static fromJson(json: JsonObject): Origin {
    return new Origin({ type: text.read(json.type), ref: text.read(json.ref) })
  }

  toJson(): JsonObject {
    return { type: this.type, ref: this.ref }
  }

  equals(other: unknown): boolean {
    return sameFields(this, other)
  }
}
