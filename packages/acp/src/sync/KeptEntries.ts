import { Logger } from '@quavella/qlogger/Logger'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { NewEntry } from '@quavella/qv_api_client/contract/journal'
import { type StorageApi, StorageKey } from '../storage/StorageApi.ts'

const logger = new Logger('KeptEntries', { scope: 'ACP' })

export interface KeptEntry {
  readonly entry: NewEntry
  /** Its place on the device. */
  readonly key: StorageKey
}

/** Entries on their way to the service, kept on the device for the case that the app ends before they are there. */
export class KeptEntries {
  private readonly storage: StorageApi<string>
  /** Each run of the app has a folder of its own, since the user may have several windows; the latest stands last. */
  private readonly run = `${Date.now()}-${createUuid()}`
  private count = 0
  /** Entries that the device did not take. */
  private readonly unkept = new Set<StorageKey>()

  constructor(storage: StorageApi<string>) {
    this.storage = storage
  }

  /** Whether some run of the app, perhaps in another window, has still to send entries of a user, of one project or any. */
  static async areLeft(storage: StorageApi<string>, userId: number, projectId?: string): Promise<boolean> {
    const keys = await storage.listKeys()
    return keys.some(
      ({ segments: [place, owner, project] }) =>
        place === 'unsent' && owner === `${userId}` && project === (projectId ?? project),
    )
  }

  /** Whether something would be lost with the app. */
  get isIncomplete(): boolean {
    return this.unkept.size > 0
  }

  /** Begins to write at once: the page may be gone in a moment. */
  keep(entry: NewEntry): KeptEntry {
    const number = `${this.count++}`.padStart(9, '0')
    const key = new StorageKey('unsent', `${entry.externalUserId}`, entry.projectId, this.run, number)
    this.storage.write(key, JSON.stringify(entry)).catch((error) => {
      // It is still sent while the app runs.
      this.unkept.add(key)
      logger.warn('An unsent edit could not be kept on this device', error)
    })
    return { entry, key }
  }

  forget({ key }: KeptEntry): void {
    this.unkept.delete(key)
    this.storage.delete(key).catch((error) => logger.warn('A sent edit is still kept', error))
  }

  /** Puts an entry that the service will never take where no run sends it again, but a person can still get at it. */
  async putAside({ entry, key }: KeptEntry, reason: string): Promise<void> {
    const [, ...place] = key.segments
    try {
      await this.storage.write(new StorageKey('refused', ...place), JSON.stringify({ ...entry, reason }))
      await this.storage.delete(key)
    } catch (error) {
      logger.warn(`The refused edit ${key} could not be put aside`, error)
    }
  }

  /**
   * What other runs have kept for a user, in order. Some may go on in other windows and send the same: the
   * service counts each entry once.
   */
  async findLeft(userId: number): Promise<readonly KeptEntry[]> {
    const keys = (await this.storage.listKeys())
      .filter(({ segments: [place, owner, , run] }) => {
        return place === 'unsent' && owner === `${userId}` && run !== this.run
      })
      .toSorted((a, b) => a.compareTo(b))
    const left = await Promise.all(keys.map((key) => this.read(key)))
    return left.filter((kept) => kept !== undefined)
  }

  private async read(key: StorageKey): Promise<KeptEntry | undefined> {
    try {
      const text = await this.storage.read(key)
      return text === undefined ? undefined : { entry: JSON.parse(text), key }
    } catch (error) {
      logger.error(`The unsent edit ${key} cannot be read`, error)
      return undefined
    }
  }
}
