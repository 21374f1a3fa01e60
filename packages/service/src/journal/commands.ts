import { list, object } from '@quavella/qutils/codecs'
import type { JsonObject } from '@quavella/qutils/json'
import { type Reader, Refusal } from '../requests/read.ts'

/** The commands of a journal entry: the JSON text of a list of objects. */
export const commands: Reader<string> = (value) => {
  if (typeof value !== 'string' || !parseCommands(value)) {
    throw new Refusal('The JSON text of a list of objects is expected.')
  }
  return value
}

export function parseCommands(text: string): readonly JsonObject[] | undefined {
  try {
    return list(object).read(JSON.parse(text))
  } catch {
    return undefined
  }
}
