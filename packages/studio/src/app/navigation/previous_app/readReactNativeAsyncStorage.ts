/** The key-value store of the previous generation of the app, where that ran on this device. */
async function readDatabase(): Promise<Uint8Array> {
  const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('databases')
  const file = await (await folder.getFileHandle('RKStorage')).getFile()
  return new Uint8Array(await file.arrayBuffer())
}

/** What the previous generation of the app kept under a key. None also when there was none, or nobody can read it. */
export async function readReactNativeAsyncStorage(key: string): Promise<string | undefined> {
  try {
    const content = await readDatabase()
    const { selectValue } = await import('./sqlite3.ts')
    const value = await selectValue(content, 'SELECT value FROM catalystLocalStorage WHERE key = ?', key)
    return typeof value === 'string' ? value : undefined
  } catch {
    return undefined
  }
}
