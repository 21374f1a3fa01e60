import { number } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { Json, JsonObject } from '@quavella/qutils/json'
import { roundToPrecision } from '@quavella/qutils/numbers'

interface Values {
  id: string
  /** Kept to 3 decimals. */
  beat: number
  /** In the parameter's own unit, kept to 5 decimals. */
  value: number
}

interface Optional {
  /** The bend of the segment that ends here: 0 is straight. */
  precedingCurve: number
  /** Two points may share a beat: 0 is the value that arrives there, 1 the one that leaves. */
  pairOrder: number
}

const numberOrZero = (json: Json | undefined): number => (Number.isFinite(json) ? (json as number) : 0)

/** One point of an automation. Only finite numbers make one. */
export class APoint extends valueData<Values & Optional>() {
  constructor(fields: Values & Partial<Optional>) {
    super({
      precedingCurve: 0,
      pairOrder: 0,
      ...fields,
      beat: roundToPrecision(fields.beat, 1e3),
      value: roundToPrecision(fields.value, 1e5),
    })
    for (const given of [this.beat, this.value, this.precedingCurve, this.pairOrder]) number.read(given)
  }

  static fromJson(json: JsonObject): APoint {
    return new APoint({
      id: String(json.id ?? null),
      beat: number.read(json.beat),
      value: number.read(json.value),
      precedingCurve: numberOrZero(json.precedingCurve),
      pairOrder: Math.trunc(numberOrZero(json.pairOrder)),
    })
  }

  toJson(): JsonObject {
    const { id, beat, value, precedingCurve, pairOrder } = this
    return { id, beat, value, precedingCurve, ...(pairOrder !== 0 && { pairOrder }) }
  }
}
