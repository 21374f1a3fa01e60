/*
 * Brings the service up in a fixed order: the data folder must be writable before anything is
 * created on it, and the port is opened once the service is ready. Problems that the user can
 * solve end the process with a message and code 1.
 */
import { accessSync, constants, mkdirSync } from 'node:fs'
import { createService } from './createService.ts'
import type { Settings } from './Settings.ts'

function fail(message: string): never {
  console.error(message)
  process.exit(1)
}

function prepareDataFolder(folder: string) {
  try {
    // An existing folder is no error but keeps its rights, so writing is checked separately.
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    accessSync(folder, constants.W_OK)
  } catch {
    fail(`The data folder ${folder} cannot be written. Name another one in QUAVELLA_DATA.`)
  }
}

/** Runs the service until the process is told to end, and answers its port. */
export async function startService(settings: Settings): Promise<number> {
  prepareDataFolder(settings.dataFolder)
  const service = createService(settings)
  await service.ready()
  const address = await service.listen({ port: settings.port }).catch((error: NodeJS.ErrnoException) => {
    const problem = error.code === 'EADDRINUSE' ? 'is in use: stop what runs there, or' : 'cannot be used:'
    fail(`Port ${settings.port} ${problem} set another port in QUAVELLA_PORT.`)
  })
  // With `once`, a second signal of the same kind ends the process at once, even if closing hangs.
  for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => service.close())
  const port = Number(new URL(address).port)
  console.log(`The service listens on port ${port} and keeps its data in ${settings.dataFolder}.`)
  return port
}
