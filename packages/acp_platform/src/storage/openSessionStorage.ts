import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { Logger } from '@quavella/qlogger/Logger'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { KorvaneIoFileStorage, toName } from './KorvaneIoFileStorage.ts'

const logger = new Logger('openSessionStorage', { scope: 'ACP' })
const parent = 'sessions'

/** Files that last as long as this page. Those of pages that are gone are deleted now, since no page tells its end. */
export function openSessionStorage(): KorvaneIoFileStorage {
  const root = new StorageKey(parent, createUuid())
  // The browser gives the lock free when the page has gone, however it went.
  void navigator.locks.request(toName(root), () => new Promise(() => {}))
  deleteAbandoned().catch((error) => logger.warn('Old temporary files remain', error))
  return new KorvaneIoFileStorage(root)
}

async function deleteAbandoned(): Promise<void> {
  const folder = await navigator.storage.getDirectory()
  const names: string[] = []
  for await (const name of folder.keys())
    if (name.startsWith(encodeURIComponent(`${parent}/`))) names.push(name)
  // After the folders: a page has its lock before its folder.
  const { held = [] } = await navigator.locks.query()
  const alive = new Set(held.map((lock) => lock.name))
  for (const name of names) if (!alive.has(name)) await folder.removeEntry(name, { recursive: true })
}
