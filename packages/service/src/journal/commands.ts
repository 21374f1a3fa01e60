import type { JsonObject } from '@quavella/qutils/json'
import { type Reader, Refusal } from '../requests/read.ts'

/** The commands of a journal entry: the JSON text of a list of objects. */
export const commands: Reader<string> = (value) => {
  if (typeof value !== 'string' || !parseCommands(value)) {
    throw new Refusal('The JSON text of a list of objects is expected.')
  }
  return value
}

export function parseCommands(text: string): JsonObject[] | undefined {
  try {
    const list: unknown = JSON.parse(text)
    if (Array.isArray(list) && list.every(isObject)) return list
  } catch {}
  return undefined
}

const isObject = (value: unknown) => typeof value === 'object' && value !== null && !Array.isArray(value)
