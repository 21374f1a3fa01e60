/*
 * Starts WebKitGTK on a virtual screen and wraps it as an OtherPage, whose operations become HTTP
 * calls to WebKitWebDriver. The screen has to tell its number before the driver starts, and the
 * driver has to answer before a session is asked for. For that session, webKitWindow.js run by GJS
 * is named as the browser, and gets the folder, the script and the features as arguments.
 */
import { once } from 'node:events'
import { createServer } from 'node:net'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { OtherPage } from './OtherPage.ts'
import { makeFolder, readReply, startProgram } from './programs.ts'

/** Safari has them, and this build only on demand. */
const features = [
  'StorageAPI',
  'StorageAPIEstimate',
  'FileSystem',
  'AccessHandle',
  'FileSystemWritableStream',
]

/**
 * Port 0 makes the system choose. The server is closed again before the number is handed out,
 * since the driver could not listen beside it.
 */
async function findFreePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  server.close()
  await once(server, 'close')
  return port
}

/** As iPhones have it that get no newer version. */
export const openOlderWebKit = (script: string): Promise<OtherPage> => openWebKit(script, [])

/** The script runs in each page before all others. */
export async function openWebKit(script: string, newFeatures = ['NavigationAPI']): Promise<OtherPage> {
  // Xvfb picks a free display and writes its number to descriptor 3, the fourth entry of stdio: 99
  // and a line break give DISPLAY :99.
  const screen = startProgram('Xvfb', ['-displayfd', '3', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const display = await readReply(screen.stdio[3] as Readable, /(\d+)\n/)
  const folder = makeFolder()
  const port = await findFreePort()
  startProgram('WebKitWebDriver', [`--port=${port}`], {
    env: { ...process.env, DISPLAY: `:${display}`, HOME: folder },
  })

  const send = async (path: string, body?: object): Promise<unknown> => {
    const request = body && { method: 'POST', body: JSON.stringify(body) }
    const response = await fetch(`http://127.0.0.1:${port}/${path}`, request)
    const { value } = await response.json()
    if (!response.ok) throw new Error(`${value.error}: ${value.message}`)
    return value
  }
  // Until the driver listens, fetch rejects, which counts as not ready.
  while (!(await send('status').catch(() => false))) await wait(50)
  const window = join(import.meta.dirname, 'webKitWindow.js')
  // The order has to match how webKitWindow.js takes ARGV apart.
  const browser = { binary: 'gjs', args: [window, folder, script, ...features, ...newFeatures] }
  const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': browser } }
  const { sessionId } = (await send('session', { capabilities })) as { sessionId: string }
  const tell = (command: string, body: object) => send(`session/${sessionId}/${command}`, body)
  await tell('timeouts', { script: 60_000 })
  return new OtherPage({
    async open(url) {
      await tell('url', { url })
    },
    async reload() {
      await tell('refresh', {})
    },
    async call(run) {
      // As args is empty, arguments[0] is the callback of the async command. Errors travel as
      // text, and are thrown again on this side.
      const script = `(${run})().then((text) => arguments[0]({ text }), (error) => arguments[0]({ error: String(error) }))`
      const answer = await tell('execute/async', { script, args: [] })
      const { text, error } = answer as { text: string; error?: string }
      if (error) throw new Error(error)
      return text
    },
    async act(source) {
      await tell('actions', { actions: [source] })
    },
  })
}
