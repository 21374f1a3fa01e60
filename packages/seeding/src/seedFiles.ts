import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { writeSound } from '@quavella/service/sound/soundFiles'

/** Writes an Ogg file, unless the same sound is there already. */
export async function keepSound(path: string, sound: BufferAudioBlob): Promise<void> {
  const before = existsSync(path) ? readFileSync(path) : undefined
  await writeSound(path, sound)
  if (before && soundOf(before).equals(soundOf(readFileSync(path)))) writeFileSync(path, before)
}

/** The file without the number that its encoder drew, and without the checksums that depend on it. */
function soundOf(file: Buffer): Buffer {
  const rest = Buffer.from(file)
  for (let page = 0; page < rest.length; ) {
    rest.fill(0, page + 14, page + 18).fill(0, page + 22, page + 26)
    const lengths = rest.subarray(page + 27, page + 27 + (rest[page + 26] as number))
    page += 27 + lengths.length + lengths.reduce((sum, length) => sum + length, 0)
  }
  return rest
}

/** Takes away what was made earlier and belongs to nothing any more. */
export function keepOnly(folder: string, names: readonly string[]) {
  for (const name of readdirSync(folder))
    if (!names.includes(name)) rmSync(join(folder, name), { recursive: true })
}
