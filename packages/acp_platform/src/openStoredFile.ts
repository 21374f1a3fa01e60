import { isDeviceFull } from '@quavella/acp/storage/StorageApi'

const memoryStart = 'blob:'

/** Gives the path of a file for which the device has no room. It lasts as long as the page. */
export const keepInMemory = (file: Blob, extension: string): string =>
  `${URL.createObjectURL(file)}#.${extension}`

export const isInMemory = (path: string): boolean => path.startsWith(memoryStart)

/** Why a window keeps nothing at all, as private ones do: for it, the device has no room. */
export class NothingKeptError extends DOMException {
  constructor(reason: unknown) {
    super(`This window keeps no files: ${reason}`, 'QuotaExceededError')
  }
}

let hasFiles = false

/** The browser's private file system. A private window has none. */
export async function openFileSystem(): Promise<FileSystemDirectoryHandle> {
  try {
    const root = await navigator.storage.getDirectory()
    hasFiles = true
    return root
  } catch (error) {
    // What lies there isn't gone.
    if (hasFiles) throw error
    throw new NothingKeptError(error)
  }
}

/** A file of the browser's private file system, by its path; pages and workers can open it. None when it is missing. */
export async function openStoredFile(path: string): Promise<Blob | undefined> {
  if (isInMemory(path)) return (await fetch(path)).blob()
  const [folderName = '', fileName = ''] = path.split('/')
  try {
    const root = await openFileSystem()
    const folder = await root.getDirectoryHandle(folderName)
    const handle = await folder.getFileHandle(fileName)
    const file = await handle.getFile()
    // A page that ended while it was writing has left an empty one.
    return file.size > 0 ? file : undefined
  } catch (error) {
    if (isMissing(error) || isDeviceFull(error)) return undefined
    throw error
  }
}

export const isMissing = (error: unknown): boolean =>
  error instanceof DOMException && error.name === 'NotFoundError'
