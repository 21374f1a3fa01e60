import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeSecret } from './keepSecret.ts'

const fileIn = (dataFolder: string) => join(dataFolder, 'address')

/** Remembers by which web origin people reach the studio, for commands that know nothing of how it was started. */
export const notePublicOrigin = (dataFolder: string, origin: string) =>
  writeSecret(fileIn(dataFolder), origin)

/** Of the latest start; none before the first one. */
export function readPublicOrigin(dataFolder: string): string | undefined {
  const file = fileIn(dataFolder)
  return existsSync(file) ? readFileSync(file, 'utf8') : undefined
}
