import { readSettings } from '../settings/Settings.ts'
import { orExplain } from '../settings/SetupError.ts'
import { startService } from './startService.ts'

// While Node watches the sources, it would send messages of its own among those of the workers.
delete process.env.WATCH_REPORT_DEPENDENCIES

await startService(await orExplain(() => readSettings(process.env)))
