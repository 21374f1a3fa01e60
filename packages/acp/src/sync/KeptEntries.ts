import { Logger } from '@quavella/qlogger/Logger'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { NewEntry } from '@quavella/qv_api_client/contract/journal'
import { type StorageApi, StorageKey } from '../resources/StorageApi.ts'

const logger = new Logger('KeptEntries', { scope: 'ACP' })

/** Entries on their way to the service, kept on the device for the case that the app ends before they are there. */
export class KeptEntries {
  private readonly storage: StorageApi<string>
  /** Each run of the app has a place of its own, since the user may have several windows. */
  private readonly run = createUuid()

  constructor(storage: StorageApi<string>) {
    this.storage = storage
  }

  async keep(userId: number, projectId: string, entries: readonly NewEntry[]): Promise<void> {
    const key = new StorageKey('unsent', `${userId}`, projectId, this.run)
    try {
      if (entries.length === 0) await this.storage.delete(key)
      else await this.storage.write(key, JSON.stringify(entries))
    } catch (error) {
      // They are still sent while the app runs.
      logger.warn('Unsent edits could not be kept on this device', error)
    }
  }

  /**
   * Hands what earlier runs left to `send`, and forgets it once that is done. A run that goes on in another
   * window loses nothing: the service counts each entry once.
   */
  async sendLeft(
    userId: number,
    projectId: string,
    send: (entries: readonly NewEntry[]) => Promise<unknown>,
  ): Promise<void> {
    const place = `unsent/${userId}/${projectId}/`
    for (const key of await this.storage.listKeys()) {
      if (!`${key}`.startsWith(place) || `${key}` === place + this.run) continue
      const left = await this.storage.read(key)
      if (left !== undefined) await send(JSON.parse(left))
      await this.storage.delete(key)
    }
  }
}
