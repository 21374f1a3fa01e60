import type { FlatInsert } from '@quavella/korvane_flat/FlatProject'
import { beforeAll, test } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import { effectTypes } from '../effects/effectTypes.ts'
import { asking, keepSounds } from '../testing/askEngine.ts'
import { audioRegion, channel, project, sampleRate, sine, unity } from '../testing/EngineRun.ts'
import workletUrl from './worklet.ts?worker&url'
import workshopUrl from './workshopWorker.ts?worker&url'

/*
 * `npm run bench -- hosts/presets` tells what each block of sound takes in the audio thread of Chromium while somebody
 * tries presets. The thread's own clock stands still while other work has the processor. What that does to the caches
 * remains, and makes blocks several times as long. So the song first plays with the effects of one preset, and nothing
 * changes: as many blocks as take long then do so because of the machine alone. Put `chrt -f 10` before the command, and
 * compare two versions in turns.
 */

const runs = 3
const presets = 60
const effectsEach = 6
const millisecondsEach = 170
/** The rehearsal of a new engine takes less. */
const millisecondsToSettle = 6000
const millisecondsUnchanged = 5000
const quarter = 0.25
/** The microseconds of a block. */
const realTime = (1e6 * 128) / sampleRate

/** What Chromium notes of its threads, in microseconds. */
interface Task {
  readonly name: string
  readonly pid: number
  readonly tid: number
  readonly ts: number
  readonly dur?: number
  /** How long it had a processor. On virtual machines that clock jumps, and may say more than has passed. */
  readonly tdur?: number
}

const anyTask = 'ThreadControllerImpl::RunTask'
const rendering = 'AudioDestination::RequestRender'
const collecting = ['MinorGC', 'MajorGC']
const noted = new Set([anyTask, rendering, ...collecting])

let tasks: Task[] = []
let finish = () => {}

beforeAll(() => {
  cdp().on('Tracing.dataCollected', ({ value }) => {
    for (const task of value as unknown as Task[]) if (noted.has(task.name)) tasks.push(task)
  })
  cdp().on('Tracing.tracingComplete', () => finish())
})

/** What the thread that renders does in the meantime, from first to last. */
async function watch(act: () => Promise<unknown>): Promise<readonly Task[]> {
  tasks = []
  const finished = new Promise<void>((resolve) => {
    finish = resolve
  })
  const includedCategories = ['toplevel', 'webaudio', 'devtools.timeline']
  await cdp().send('Tracing.start', { traceConfig: { includedCategories, excludedCategories: ['*'] } })
  await act()
  await cdp().send('Tracing.end')
  await finished
  const thread = tasks.find(({ name }) => name === rendering)
  return tasks
    .filter(({ pid, tid }) => pid === thread?.pid && tid === thread.tid)
    .sort((one, other) => one.ts - other.ts)
}

interface Block {
  /** What it takes of its time, with the messages and the garbage before it. */
  readonly share: number
  /** Without which it would take no more than a quarter. */
  readonly cause: 'garbage' | 'messages' | 'sound'
}

/** The longest come first. */
function blocksOf(tasks: readonly Task[]): readonly Block[] {
  const blocks: Block[] = []
  let before = 0
  let latest = 0
  let renders = false
  let collects = false
  for (const { name, dur = 0, tdur = 0 } of tasks)
    if (name === rendering) renders = true
    else if (name !== anyTask) collects = true
    else {
      before += latest
      if (renders) {
        const cause = collects ? 'garbage' : latest > quarter ? 'sound' : 'messages'
        blocks.push({ share: before, cause })
        before = 0
        renders = false
        collects = false
      }
      latest = Math.min(dur, tdur) / realTime
    }
  return blocks.sort((one, other) => other.share - one.share)
}

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

async function openEngine() {
  const context = new AudioContext({ sampleRate, latencyHint: 0 })
  await context.audioWorklet.addModule(workletUrl)
  const node = new AudioWorkletNode(context, 'engine', { outputChannelCount: [2] })
  node.connect(context.destination)
  node.port.start()
  keepSounds(node.port, sine(440, 4 * sampleRate))
  const workshop = new Worker(workshopUrl, { type: 'module' })
  const { port1, port2 } = new MessageChannel()
  workshop.postMessage({ sampleRate, port: port1 }, [port1])
  node.port.postMessage({ type: 'Workshop', port: port2 }, [port2])
  const close = async () => {
    workshop.terminate()
    await context.close()
  }
  return { ask: asking(node.port), close, stats: (context as Partial<Stats>).playbackStats }
}

/** Missing in the types. */
interface Stats {
  readonly playbackStats: { readonly underrunEvents: number }
}

async function playTracks(ask: ReturnType<typeof asking>): Promise<void> {
  const region = audioRegion({ dataEnd: 4, length: 1000 })
  const tracks = Array.from({ length: 8 }, () => ({ channel: channel(unity), audioRegions: [region] }))
  await ask({ type: 'RuntimeCreate', runtime: 1 })
  await ask({ type: 'ProjectLoad', runtime: 1, project: project(tracks) })
  await ask({ type: 'TransportPlay', runtime: 1 })
}

const names = [...effectTypes.keys()]

async function choosePreset(ask: ReturnType<typeof asking>, preset: number): Promise<void> {
  const inserts = Array.from({ length: effectsEach }, (_, place): FlatInsert => {
    const id = preset * effectsEach + place + 1
    return { id, name: names[(id * 29) % names.length] as string, controls: { type: id % 11 } }
  })
  await ask({ type: 'ProjectChange', runtime: 1, difference: { tracks: [{ id: 1, channel: { inserts } }] } })
  await wait(millisecondsEach)
}

async function tryPresets(ask: ReturnType<typeof asking>): Promise<void> {
  for (let preset = 1; preset <= presets; preset++) await choosePreset(ask, preset)
}

function tell(when: string, tasks: readonly Task[], gaps: number): void {
  const blocks = blocksOf(tasks)
  const percent = (place: number) => `${Math.round(100 * (blocks[place]?.share ?? 0))} %`
  const late = blocks.filter(({ share }) => share > quarter)
  const because = (cause: Block['cause']) => late.filter((block) => block.cause === cause).length
  const collections = tasks.filter(({ name }) => collecting.includes(name)).length
  console.log(
    `${when}, ${late.length} of ${blocks.length} blocks take more than a quarter of their time, ${because('garbage')} because of garbage, ${because('messages')} because of messages, ${because('sound')} for their sound alone: the slowest ${percent(0)}, the tenth slowest ${percent(9)}, half of them up to ${percent(blocks.length >> 1)}. Garbage was collected ${collections} times, and the loudspeaker had to wait ${gaps} times`,
  )
}

test('blocks while presets change', { timeout: 300_000 }, async () => {
  await userEvent.click(document.body)
  for (let run = 0; run < runs; run++) {
    const { ask, close, stats } = await openEngine()
    await wait(millisecondsToSettle)
    await playTracks(ask)
    const measure = async (when: string, act: () => Promise<unknown>) => {
      const before = stats?.underrunEvents ?? 0
      const tasks = await watch(act)
      tell(when, tasks, (stats?.underrunEvents ?? 0) - before)
    }
    await choosePreset(ask, 0)
    await measure('While nothing changes', () => wait(millisecondsUnchanged))
    await measure('While presets change', () => tryPresets(ask))
    await close()
  }
})
