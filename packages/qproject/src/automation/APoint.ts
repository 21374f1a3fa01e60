import { number } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'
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

/** One point of an automation. */
export class APoint extends valueData<Values & Optional>() {
  constructor(fields: Values & Partial<Optional>) {
    super({
      precedingCurve: 0,
      pairOrder: 0,
      ...fields,
      beat: roundToPrecision(fields.beat, 1e3),
      value: roundToPrecision(fields.value, 1e5),
    })
  }

  static fromJson(json: JsonObject): APoint {
    const { precedingCurve, pairOrder } = json
    return new APoint({
      id: String(json.id ?? null),
      beat: number.read(json.beat),
      value: number.read(json.value),
      ...(typeof precedingCurve === 'number' && { precedingCurve }),
      ...(typeof pairOrder === 'number' && { pairOrder: Math.trunc(pairOrder) }),
    })
  }

  toJson(): JsonObject {
    const { id, beat, value, precedingCurve, pairOrder } = this
    return { id, beat, value, precedingCurve, ...(pairOrder !== 0 && { pairOrder }) }
  }
}
