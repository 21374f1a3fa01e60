import { type Codec, Misfit, Misfits } from '@quavella/qutils/codecs'
import type { Json } from '@quavella/qutils/json'
import { type FieldErrors, ServiceError } from './ServiceError.ts'

/** Reads what a visitor sent; all fields that do not fit are answered at once, without their values. */
export function read<Value>(codec: Codec<Value>, sent: unknown): Value {
  try {
    return codec.read(sent as Json)
  } catch (error) {
    if (error instanceof Misfits) {
      refuse(Object.fromEntries(Object.entries(error.members).map(([name, kind]) => [name, [expect(kind)]])))
    }
    throw error instanceof Misfit ? new ServiceError('BadRequestException', expect(error.expected)) : error
  }
}

const expect = (kind: string) => `This must be ${kind}.`

/** Refuses a request when any field has an error. */
export function refuse(errors: FieldErrors) {
  const names = Object.keys(errors)
  if (names.length === 0) return
  throw new ServiceError('ApiValidationException', `Refused: ${names.join(', ')}.`, errors)
}
