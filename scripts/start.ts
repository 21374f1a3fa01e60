/*
 * Reads the settings, brings the app up to date, starts the service and prints where it is, with
 * the first user's log-in if one was just made.
 */
import { addFirstUser } from '@quavella/service/main/administer'
import { startService } from '@quavella/service/main/startService'
import { originOf, readSettings } from '@quavella/service/settings/Settings'
import { orExplain } from '@quavella/service/settings/SetupError'
import { notePublicOrigin } from '@quavella/service/storage/publicOrigin'
import { updateApp } from './build.ts'

const settings = await orExplain(() => readSettings(process.env))
await updateApp()
const port = await startService(settings)
/**
 * The port in the settings may be 0; the service returns the one it got.
 */
const origin = originOf({ ...settings, port })
notePublicOrigin(settings.dataFolder, origin)
const firstUser = await addFirstUser(settings)
console.log(
  [
    `Quavella Studio is ready at ${origin}/app/ (Ctrl-C stops it).`,
    ...(firstUser ? [`${firstUser} (shown only this once).`] : []),
  ].join('\n'),
)
