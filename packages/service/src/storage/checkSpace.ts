import { statfsSync } from 'node:fs'

/** Stays free for what people write, so that nobody loses an edit because somebody sends a film. */
const reserve = 100_000_000

/**
 * Fails as on a full disk when so many more bytes in the folder would leave too little. It is quick: whoever writes
 * much looks again on the way.
 */
export function checkSpace(folder: string, size = 0) {
  const { blocks, bavail, bsize } = statfsSync(folder)
  // Some file systems don't tell.
  if (blocks === 0 || bavail * bsize >= size + reserve) return
  throw Object.assign(new Error(`No space for ${size} bytes`), { code: 'ENOSPC' })
}
