/*
 * Makes the data folder, for its owner only, unless it exists; failing that, or without write
 * access, throws a SetupError.
 */
import { accessSync, constants, mkdirSync } from 'node:fs'
import { SetupError } from '../settings/SetupError.ts'

export function prepareDataFolder(folder: string) {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    accessSync(folder, constants.W_OK)
  } catch {
    throw new SetupError(`The data folder ${folder} cannot be written. Name another one in QUAVELLA_DATA.`)
  }
}
