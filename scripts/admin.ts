import { administer } from '@quavella/service/administer'
import { readSettings } from '@quavella/service/Settings'
import { SetupError } from '@quavella/service/storage/SetupError'

try {
  console.log(await administer(process.argv.slice(2), readSettings(process.env)))
} catch (error) {
  if (!(error instanceof SetupError)) throw error
  console.error(error.message)
  process.exitCode = 1
}
