/*
 * Holds values in a Map under the text form of their keys, so that two stores given one map share
 * its content; listing parses the names back and drops those that are no keys.
 */
import { type StorageApi, StorageKey } from '../storage/StorageApi.ts'

/** What a device keeps for a user, whatever happens to the app. */
export class MemoryStorage<Value = string> implements StorageApi<Value> {
  readonly texts: Map<string, Value>

  constructor(texts = new Map<string, Value>()) {
    this.texts = texts
  }

  async read(key: StorageKey) {
    return this.texts.get(`${key}`)
  }

  async write(key: StorageKey, value: Value) {
    this.texts.set(`${key}`, value)
  }

  async delete(key: StorageKey) {
    this.texts.delete(`${key}`)
  }

  async listKeys() {
    return [...this.texts.keys()].flatMap((name) => StorageKey.parse(name) ?? [])
  }
}
