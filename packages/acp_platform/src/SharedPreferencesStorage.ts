/*
 * Adapts the synchronous Storage of browsers to an asynchronous interface, so that what it throws,
 * such as a full quota, arrives as a rejection.
 */
import { type StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'

/** Texts in the browser's storage, under the text forms of their keys. */
export class SharedPreferencesStorage implements StorageApi<string> {
  private readonly preferences: Storage

  constructor(preferences: Storage) {
    this.preferences = preferences
  }

  async read(key: StorageKey): Promise<string | undefined> {
    // Turns the null of a missing item into undefined, but keeps an empty text.
    return this.preferences.getItem(String(key)) ?? undefined
  }

  async write(key: StorageKey, value: string): Promise<void> {
    this.preferences.setItem(String(key), value)
  }

  async delete(key: StorageKey): Promise<void> {
    this.preferences.removeItem(String(key))
  }

  async listKeys(): Promise<readonly StorageKey[]> {
    // Names that don't parse as keys are dropped, since others may use the same storage.
    return Object.keys(this.preferences).flatMap((name) => StorageKey.parse(name) ?? [])
  }
}
