import { closeSync, existsSync, fsyncSync, openSync, readFileSync, renameSync, writeSync } from 'node:fs'
import { join } from 'node:path'

/** Puts a file in the place of what was there, readable by its owner only. */
export function writeSecret(file: string, content: string) {
  // A process that ends half-way must not leave half a secret.
  const draft = openSync(`${file}.new`, 'w', 0o600)
  writeSync(draft, content)
  fsyncSync(draft)
  closeSync(draft)
  renameSync(`${file}.new`, file)
}

/** A secret of this data folder, made when it is first asked for and readable by its owner only. */
export function keepSecret(folder: string, name: string, make: () => string): string {
  const file = join(folder, name)
  if (!existsSync(file)) writeSecret(file, make())
  return readFileSync(file, 'utf8')
}
