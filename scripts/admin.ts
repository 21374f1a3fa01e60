/*
 * Runs one administration command with the given arguments and environment, and prints the
 * outcome.
 */
import { administer } from '@quavella/service/main/administer'
import { readSettings } from '@quavella/service/settings/Settings'
import { orExplain } from '@quavella/service/settings/SetupError'

console.log(await orExplain(() => administer(process.argv.slice(2), readSettings(process.env))))
