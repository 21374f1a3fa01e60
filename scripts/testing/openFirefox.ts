/*
 * Starts a headless Firefox for a test and wraps it as an OtherPage, whose operations go out as
 * WebDriver BiDi commands over one WebSocket. The loudspeaker must run before Firefox does,
 * Firefox must tell its address before the socket can open, and the session must exist before the
 * commands that use the page. Folders and programs end with the test, as programs.ts arranges.
 */
import { once } from 'node:events'
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { OtherPage } from './OtherPage.ts'
import { makeFolder, readReply, startProgram } from './programs.ts'

const preferences = {
  // A microphone that hears a tone, and may be used.
  'media.navigator.streams.fake': true,
  'media.navigator.permission.disabled': true,
  // On phones it can't decode sound in workers, and the back button closes nothing by itself.
  'dom.media.webcodecs.enabled': false,
  'dom.closewatcher.enabled': false,
}

/** A loudspeaker that nobody hears. Without any, Firefox lets no sound begin. */
async function startLoudspeaker(): Promise<string> {
  const folder = makeFolder()
  const socket = join(folder, 'socket')
  startProgram(
    'pulseaudio',
    [
      ...['-n', '--daemonize=no', '--use-pid-file=no', '--exit-idle-time=-1'],
      ...['--load=module-null-sink', `--load=module-native-protocol-unix auth-anonymous=1 socket=${socket}`],
    ],
    { env: { ...process.env, HOME: folder, PULSE_RUNTIME_PATH: folder } },
  )
  // PulseAudio makes the socket when its module loads, so the file tells that Firefox can connect.
  while (!existsSync(socket)) await wait(50)
  return `unix:${socket}`
}

/** The script runs in each page before all others. */
export async function openFirefox(script: string): Promise<OtherPage> {
  const profile = makeFolder()
  // Values stand without quotes, as in user_pref("dom.closewatcher.enabled", false); so a text
  // would need quotes of its own.
  const lines = Object.entries(preferences).map(([name, value]) => `user_pref("${name}", ${value});\n`)
  writeFileSync(join(profile, 'user.js'), lines.join(''))
  // Port 0 lets the system choose, so that several can run side by side. The chosen one is read
  // from stderr, hence the pipe.
  const firefox = startProgram(
    'firefox-esr',
    ['--headless', '--profile', profile, '--remote-debugging-port=0'],
    {
      stdio: ['ignore', 'ignore', 'pipe'],
      env: { ...process.env, HOME: profile, PULSE_SERVER: await startLoudspeaker() },
    },
  )
  const address = await readReply(firefox.stderr as Readable, /BiDi listening on (\S+)\s/)
  const send = await connect(`${address}/session`)

  await send('session.new', { capabilities: {} })
  const { contexts } = await send('browsingContext.getTree', {})
  const [{ context }] = contexts as [{ context: string }]
  await send('browsingContext.setViewport', { context, viewport: { width: 390, height: 844 } })
  // BiDi takes a function here and no bare source. What the script declares stays local to that
  // function, so globals have to be set on globalThis.
  await send('script.addPreloadScript', { functionDeclaration: `() => {${script}}` })
  return new OtherPage({
    async open(url) {
      await send('browsingContext.navigate', { context, url, wait: 'complete' })
    },
    async reload() {
      await send('browsingContext.reload', { context, wait: 'complete' })
    },
    async call(functionDeclaration) {
      const call = { functionDeclaration, target: { context }, awaitPromise: true }
      // What the page throws comes as a successful reply with exceptionDetails, so send doesn't
      // reject for it.
      const { result, exceptionDetails } = await send('script.callFunction', call)
      if (exceptionDetails) throw new Error((exceptionDetails as { text: string }).text)
      return (result as { value: string }).value
    },
    async act(source) {
      await send('input.performActions', { context, actions: [source] })
    },
  })
}

/** Speaks WebDriver BiDi. */
async function connect(address: string) {
  const socket = new WebSocket(address)
  await once(socket, 'open')
  // The id of a command is its index here: the first push gives length 1, thus id 0. Events carry
  // no id, and so settle nothing.
  const answers: PromiseWithResolvers<Record<string, unknown>>[] = []
  socket.addEventListener('message', ({ data }) => {
    const { id, error, message, result } = JSON.parse(data)
    if (error) answers[id]?.reject(new Error(`${error}: ${message}`))
    else answers[id]?.resolve(result)
  })
  // Rejecting a settled promise does nothing, so this reaches just the commands that still wait.
  socket.addEventListener('close', () => {
    for (const { reject } of answers) reject(new Error('Firefox has gone away'))
  })
  return (method: string, params: object) => {
    const answer = Promise.withResolvers<Record<string, unknown>>()
    const id = answers.push(answer) - 1
    socket.send(JSON.stringify({ id, method, params }))
    return answer.promise
  }
}
