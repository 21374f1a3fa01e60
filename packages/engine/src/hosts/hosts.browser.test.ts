import type { AudioWanted } from '@quavella/korvane_flat/FlatAudio'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { CommandResult, FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import { expect, test } from 'vitest'
import {
  type Asked,
  audioRegion,
  EngineRun,
  impulses,
  peaksOf,
  project,
  sampleRate,
} from '../testing/EngineRun.ts'
import workerUrl from './offlineWorker.ts?worker&url'
import workletUrl from './worklet.ts?worker&url'

const marks = () => impulses(sampleRate, 100, 30000)
const song = project([{ audioRegions: [audioRegion({ startBeat: 0.5 })] }])

/** Asks an engine behind a port and waits for each answer. */
function asking(port: {
  postMessage(message: unknown, transfer: Transferable[]): void
  addEventListener(type: 'message', listener: (event: MessageEvent<FlatEvent>) => void): void
}) {
  const waiting = new Map<number, (result: CommandResult) => void>()
  port.addEventListener('message', ({ data }) => {
    if (data.type === 'CommandResult') waiting.get(data.transaction)?.(data)
  })
  let transaction = 0
  return (command: Asked<FlatCommand>, transfer: Transferable[] = []) =>
    new Promise<CommandResult>((resolve) => {
      waiting.set(++transaction, resolve)
      port.postMessage({ ...command, transaction }, transfer)
    })
}

/** Hands the audio over as soon as the engine wants it. */
function keepSounds(engine: MessagePort | Worker): void {
  const { port1, port2 } = new MessageChannel()
  engine.postMessage({ type: 'Sounds', sampleRate, port: port1 }, [port1])
  port2.onmessage = ({ data: { blocks } }: MessageEvent<AudioWanted>) => {
    for (const block of blocks) port2.postMessage({ type: 'AudioBlock', ...block, channels: [marks()] })
  }
  const shape = { channels: 1, frames: sampleRate, blockFrames: sampleRate }
  port2.postMessage({ type: 'AudioAnnounce', audio: 1, ...shape })
}

async function open(ask: ReturnType<typeof asking>): Promise<void> {
  await ask({ type: 'RuntimeCreate', runtime: 1 })
  await ask({ type: 'ProjectLoad', runtime: 1, project: song })
}

test('worklet, worker and plain call give the same sound', async () => {
  const context = new OfflineAudioContext(2, sampleRate, sampleRate)
  await context.audioWorklet.addModule(workletUrl)
  const node = new AudioWorkletNode(context, 'engine', { outputChannelCount: [2] })
  node.connect(context.destination)
  node.port.start()
  const live = asking(node.port)
  keepSounds(node.port)
  await open(live)
  await live({ type: 'TransportPlay', runtime: 1 })
  const played = (await context.startRendering()).getChannelData(0)
  expect(peaksOf(played)).toEqual([12100, 42000])

  const worker = new Worker(workerUrl, { type: 'module' })
  const offline = asking(worker)
  keepSounds(worker)
  await open(offline)
  await offline({ type: 'RenderStart', runtime: 1, start: 0, end: 1, blockFrames: sampleRate })
  const { block } = await offline({ type: 'RenderNext', runtime: 1 })
  worker.terminate()
  expect(block?.channels[0]).toEqual(played)

  const [left] = new EngineRun().audio(1, marks()).open(song.tracks).play(sampleRate)
  expect(left).toEqual(played)
})
