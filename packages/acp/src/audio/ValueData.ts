import { Data } from '@quavella/qutils/data'
import { sameFields } from '@quavella/qutils/equals'

/** The base of values that are equal when all their fields are: `class DeviceUid extends data<…>(ValueData) {}`. */
export abstract class ValueData extends Data {
  equals(other: unknown): boolean {
    return sameFields(this, other)
  }
}
