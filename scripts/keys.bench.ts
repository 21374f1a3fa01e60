/*
 * Measures how long a key takes from the press to its sound while a song of 50 tracks plays, at
 * full and at quarter speed of the page. Scripts put in before the app starts wrap postMessage and
 * connect, so that page and audio thread note the time of each step in one log. The presses are
 * then matched with the steps that followed them, and the median and 90th percentile are printed.
 * Nothing is asserted about these times.
 */
import { writeLargeSong } from '@quavella/acp_platform/testing/writeLargeSong'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { selectTrack } from './testing/selectTrack.ts'
import { WholeApp } from './testing/WholeApp.ts'

const presses = 40
/** In milliseconds, half of the keys at the most. */
const aim = 20

/**
 * The order counts: the report picks the steps by index, from 0 for pressed to 4 for heard.
 */
const steps = ['pressed', 'handled', 'sent', 'taken', 'heard'] as const
/** When keys came to each step, in milliseconds since the epoch. */
type KeyLog = Record<(typeof steps)[number], number[]>

/** For the engine's thread: tells what the engine has done, and when it sounds after a silence. */
function listenInAudioThread() {
  const { AudioWorkletProcessor, registerProcessor } = globalThis as never as {
    AudioWorkletProcessor: new () => { readonly port: MessagePort }
    registerProcessor(name: string, processor: new () => object): void
  }
  // Kept from before the replacement below, which would call itself without end if it used its own
  // name.
  const { postMessage } = MessagePort.prototype
  const ears: MessagePort[] = []
  const tell = (transaction?: number) => {
    // Without a transaction the message means that sound has begun. Date.now() gives whole
    // milliseconds since the epoch, which can be compared with the page's times.
    for (const ear of ears) postMessage.call(ear, { transaction, time: Date.now() })
  }
  MessagePort.prototype.postMessage = function (message, options) {
    if (message.type === 'CommandResult') tell(message.transaction)
    postMessage.call(this, message, options as StructuredSerializeOptions)
  }
  class Ear extends AudioWorkletProcessor {
    quietBlocks = 0

    constructor() {
      super()
      ears.push(this.port)
    }

    process([[samples = new Float32Array()] = []]: Float32Array[][]) {
      const isQuiet = samples.every((sample) => Math.abs(sample) < 0.01)
      // A sound counts as new after at least 21 quiet blocks. At 128 samples a block and 48000
      // samples a second that is 56 ms, so a short dip within a note starts nothing new.
      if (!isQuiet && this.quietBlocks > 20) tell()
      this.quietBlocks = isQuiet ? this.quietBlocks + 1 : 0
      return true
    }
  }
  registerProcessor('ear', Ear)
}

/** For the page, before the app begins. */
function logKeys(earScript: string) {
  const keyLog: KeyLog = { pressed: [], handled: [], sent: [], taken: [], heard: [] }
  Object.assign(globalThis, { keyLog })
  const now = () => performance.timeOrigin + performance.now()
  // The event's own time stamp tells when the input happened, the clock when the page got round to
  // it. The gap between them is the first step of the report.
  const noteTouch = ({ timeStamp }: Event) => {
    keyLog.handled.push(now())
    keyLog.pressed.push(performance.timeOrigin + timeStamp)
  }
  addEventListener('pointerdown', noteTouch, { capture: true })

  const notes = new Set<number>()
  const { postMessage } = MessagePort.prototype
  MessagePort.prototype.postMessage = function (message, options) {
    if (message?.type === 'UserStartNote') {
      keyLog.sent.push(now())
      // Remembered so that the engine's results for other commands are not taken for keys.
      notes.add(message.transaction)
    }
    postMessage.call(this, message, options as StructuredSerializeOptions)
  }

  const ear = URL.createObjectURL(new Blob([earScript], { type: 'text/javascript' }))
  const prototype: { connect(this: AudioNode, target: AudioNode): AudioNode } = AudioNode.prototype
  const { connect } = prototype
  const listenTo = async (engine: AudioNode) => {
    await engine.context.audioWorklet.addModule(ear)
    const node = new AudioWorkletNode(engine.context, 'ear')
    node.port.onmessage = ({ data: { transaction, time } }) => {
      if (transaction === undefined) keyLog.heard.push(time)
      else if (notes.has(transaction)) keyLog.taken.push(time)
    }
    connect.call(engine, node)
    // Uses the original connect, as the replaced one would see the destination and hang a further
    // ear on this one. The ear writes no output, so it adds silence.
    connect.call(node, engine.context.destination)
  }
  prototype.connect = function (target) {
    if (target instanceof AudioDestinationNode) void listenTo(this)
    return connect.call(this, target)
  }
}

let app: WholeApp
let ada: Awaited<ReturnType<WholeApp['studio']['signIn']>>
beforeAll(async () => {
  app = await WholeApp.start()
  ada = await app.studio.signIn('ada')
  await writeLargeSong(ada, app.origin, { id: 'large', title: 'Fifty tracks', tracks: 50, forKeys: true })
}, 240_000)
afterAll(() => app.close())

/** The keys of the first track, while the song plays. */
async function openKeys(): Promise<Page> {
  const page = await app.enter(ada, 'about:blank')
  // Both functions travel as source text, so they can use nothing from this module. An init script
  // takes effect with the next navigation, which is why the page begins blank and goes home
  // afterwards.
  await page.addInitScript(`(${logKeys})(${JSON.stringify(`(${listenInAudioThread})()`)})`)
  await page.goto('home')
  await page.getByRole('button', { name: 'Project: Fifty tracks' }).tap()
  await page.getByTestId('play-button').waitFor()
  // Fingers go through the names of tracks to what lies below.
  await selectTrack(page, async () => {
    const track = await page.locator('[data-track]').first().boundingBox()
    if (!track) throw new Error('The song has no track')
    return { x: track.x + 30, y: track.y + track.height / 2 }
  })
  await page.getByTestId('jam-button').tap()
  await page.getByTestId('A1').hover()
  await page.getByTestId('play-button').tap()
  // The instruments come, and the device finds out how much sound it needs in reserve.
  await page.waitForTimeout(10_000)
  // Puts the pointer back on the key after the tap on play, since the presses go to wherever the
  // mouse is.
  await page.getByTestId('A1').hover()
  return page
}

/** Presses a key again and again. Answers when each press came to each step. */
async function pressKeys(page: Page): Promise<readonly (readonly number[])[]> {
  await page.evaluate(() => {
    const { keyLog } = globalThis as never as { keyLog: KeyLog }
    // Drops what the taps on the way here have logged.
    for (const times of Object.values(keyLog)) times.length = 0
  })
  for (let press = 0; press < presses; press++) {
    // A touch by the browser's tools would wait for the next frame, which no finger does.
    await page.mouse.down()
    await page.waitForTimeout(100)
    await page.mouse.up()
    await page.waitForTimeout(300 + Math.random() * 100)
  }
  const log = await page.evaluate(() => (globalThis as never as { keyLog: KeyLog }).keyLog)
  return log.pressed.flatMap((pressed, press) => {
    const next = log.pressed[press + 1] ?? Number.POSITIVE_INFINITY
    // A step belongs to a press if it falls between that press and the next. The one millisecond
    // of grace is for the rounding of Date.now(): for a press at 1000.6, a result at 1000.9 is
    // logged as 1000. A press that lacks a step is left out.
    const times = steps.map((step) => log[step].find((time) => time > pressed - 1 && time < next))
    return times.every((time) => time !== undefined) ? [times] : []
  })
}

function describe(name: string, times: readonly number[]): string {
  const sorted = times.toSorted((one, other) => one - other)
  // Of 40 sorted times, 0.5 picks index 20 and 0.9 picks index 36.
  const at = (share: number) => sorted[Math.floor(share * sorted.length)]?.toFixed(1).padStart(6)
  return `  ${name.padEnd(24)}${at(0.5)}${at(0.9)}`
}

test('from a key to its sound, while 50 tracks play', { timeout: 300_000 }, async () => {
  const page = await openKeys()
  const protocol = await page.context().newCDPSession(page)
  for (const rate of [1, 4]) {
    await protocol.send('Emulation.setCPUThrottlingRate', { rate })
    await page.waitForTimeout(1000)
    const keys = await pressKeys(page)
    const between = (from: number, to: number) => keys.map((key) => Number(key[to]) - Number(key[from]))
    console.log(
      [
        `Page slowed ${rate} times, ${keys.length} of ${presses} keys heard: median and 90th percentile in ms`,
        describe('press to page', between(0, 1)),
        describe('page to message', between(1, 2)),
        describe('message to engine', between(2, 3)),
        describe('engine to sound', between(3, 4)),
        describe(`all; the aim is ${aim}`, between(0, 4)),
      ].join('\n'),
    )
  }
})
