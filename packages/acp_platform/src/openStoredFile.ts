const memoryStart = 'blob:'

/** Gives the path of a file for which the device has no room. It lasts as long as the page. */
export const keepInMemory = (file: Blob, extension: string): string =>
  `${URL.createObjectURL(file)}#.${extension}`

export const isInMemory = (path: string): boolean => path.startsWith(memoryStart)

/** A file of the browser's private file system, by its path; pages and workers can open it. None when it is missing. */
export async function openStoredFile(path: string): Promise<Blob | undefined> {
  if (isInMemory(path)) return (await fetch(path)).blob()
  const [folderName = '', fileName = ''] = path.split('/')
  try {
    const root = await navigator.storage.getDirectory()
    const folder = await root.getDirectoryHandle(folderName)
    const file = await folder.getFileHandle(fileName)
    return await file.getFile()
  } catch (error) {
    if (isMissing(error)) return undefined
    throw error
  }
}

export const isMissing = (error: unknown): boolean =>
  error instanceof DOMException && error.name === 'NotFoundError'
