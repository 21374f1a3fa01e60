/*
 * Plays one short song through the audio worklet, the offline worker and a plain engine run, and
 * expects the same samples from all three. The live result is the reference: it comes late by the
 * limiter's latency, so that much is cut from its front before the others are compared with it. A
 * second song, with the master turned up, checks the ceiling of the live output.
 */
import type { FlatProject } from '@quavella/korvane_flat/FlatProject'
import { expect, test } from 'vitest'
import { limiterLatency } from '../dsp/dynamics/PeakLimiter.ts'
import { asking, keepSounds } from '../testing/askEngine.ts'
import {
  audioRegion,
  channel,
  EngineRun,
  impulses,
  peaksOf,
  project,
  sampleRate,
} from '../testing/EngineRun.ts'
import workerUrl from './offlineWorker.ts?worker&url'
import workletUrl from './worklet.ts?worker&url'

const marks = () => impulses(sampleRate, 100, 30000).map((sample) => sample * 0.9)
const song = (volume = 0) =>
  project([{ audioRegions: [audioRegion({ startBeat: 0.5 })] }], { master: channel({ volume }) })

async function open(ask: ReturnType<typeof asking>, project: FlatProject): Promise<void> {
  await ask({ type: 'RuntimeCreate', runtime: 1 })
  await ask({ type: 'ProjectLoad', runtime: 1, project })
}

/** What the loudspeaker gets in the first second. */
async function playLive(project: FlatProject): Promise<Float32Array> {
  const context = new OfflineAudioContext(2, sampleRate, sampleRate)
  await context.audioWorklet.addModule(workletUrl)
  const node = new AudioWorkletNode(context, 'engine', { outputChannelCount: [2] })
  node.connect(context.destination)
  node.port.start()
  const ask = asking(node.port)
  keepSounds(node.port, marks())
  // Every answer is awaited before rendering starts, so that the song already plays in the first
  // frame.
  await open(ask, project)
  await ask({ type: 'TransportPlay', runtime: 1 })
  return (await context.startRendering()).getChannelData(0)
}

test('worklet, worker and plain call give the same sound', async () => {
  const played = await playLive(song())
  // The marks at 100 and 30000 come 12000 frames later, because the region starts at beat 0.5.
  expect(peaksOf(played)).toEqual([12100 + limiterLatency, 42000 + limiterLatency])
  const heard = played.subarray(limiterLatency)

  const worker = new Worker(workerUrl, { type: 'module' })
  const ask = asking(worker)
  keepSounds(worker, marks())
  await open(ask, song())
  // A block as long as the whole second lets a single `RenderNext` bring everything.
  await ask({ type: 'RenderStart', runtime: 1, start: 0, end: 1, blockFrames: sampleRate })
  const { block } = await ask({ type: 'RenderNext', runtime: 1 })
  worker.terminate()
  expect(block?.channels[0]?.subarray(0, heard.length)).toEqual(heard)

  const [left] = new EngineRun().audio(1, marks()).open(song().tracks).play(sampleRate)
  expect(left.subarray(0, heard.length)).toEqual(heard)
})

test('what would be too loud for the loudspeaker is turned down', async () => {
  const played = await playLive(song(12))
  const loudest = played.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
  // One digit allows less than 0.05 dB either way, so the loudest sample has to be near 0.966.
  expect(20 * Math.log10(loudest)).toBeCloseTo(-0.3, 1)
})
