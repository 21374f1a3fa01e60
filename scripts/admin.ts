import { administer } from '@quavella/service/main/administer'
import { readSettings } from '@quavella/service/Settings'
import { orExplain } from '@quavella/service/storage/SetupError'

console.log(await orExplain(() => administer(process.argv.slice(2), readSettings(process.env))))
