/*
 * Runs the app for development as two processes: Vite on the configured port serves the studio,
 * and the service runs as a watched child on the next port. The data folder, its origin and the
 * first user are settled before the child starts.
 */
import { spawn } from 'node:child_process'
import { join, resolve } from 'node:path'
import { addFirstUser } from '@quavella/service/main/administer'
import { originOf, readSettings } from '@quavella/service/settings/Settings'
import { prepareDataFolder } from '@quavella/service/storage/prepareDataFolder'
import { notePublicOrigin } from '@quavella/service/storage/publicOrigin'
import { createServer } from 'vite'

const packages = resolve(import.meta.dirname, '../packages')
const settings = readSettings(process.env)
const { port, dataFolder } = settings
const servicePort = port + 1

prepareDataFolder(dataFolder)
notePublicOrigin(dataFolder, originOf(settings))
const firstUser = await addFirstUser(settings)

const service = spawn(process.execPath, ['--watch', join(packages, 'service/src/main/main.ts')], {
  env: { ...process.env, QUAVELLA_PORT: String(servicePort) },
  stdio: 'inherit',
})
process.once('exit', () => service.kill())
// A signal's default ending skips the 'exit' event; calling exit() raises it, and the handler
// above then stops the child.
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit())

/**
 * The browser talks to this port alone: /app/home stays with Vite, /app/settings.json goes on to
 * the service.
 */
const server = await createServer({
  root: join(packages, 'studio'),
  configLoader: 'native',
  server: {
    port,
    strictPort: true,
    proxy: {
      '^/(?!app/)|^/app/(settings\\.json|assets/secrets/)': {
        target: `http://localhost:${servicePort}`,
        ws: true,
      },
    },
  },
})
await server.listen()
server.printUrls()
if (firstUser) console.log(`${firstUser} (shown only this once).`)
