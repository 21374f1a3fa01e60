import { addFirstUser } from '@quavella/service/administer'
import { readSettings } from '@quavella/service/Settings'
import { startService } from '@quavella/service/startService'
import { updateApp } from './build.ts'

await updateApp()
const settings = readSettings(process.env)
const port = await startService(settings)
const firstUser = await addFirstUser(settings)
const address = `http://localhost:${port}/app/`
console.log(
  [
    `Quavella Studio is ready at ${address} (Ctrl-C stops it).`,
    ...(firstUser ? [`${firstUser} (shown only this once).`] : []),
  ].join('\n'),
)
