/*
 * Starts the service with the settings read from the environment variables.
 */
import { readSettings } from './Settings.ts'
import { startService } from './startService.ts'

await startService(readSettings(process.env))
