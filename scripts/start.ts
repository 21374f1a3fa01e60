import { readSettings } from '@quavella/service/Settings'
import { startService } from '@quavella/service/startService'
import { updateApp } from './build.ts'

await updateApp()
const port = await startService(readSettings(process.env))
console.log(`Quavella Studio is ready at http://localhost:${port}/app/ (Ctrl-C stops it).`)
