import type { AudioSupply, AudioWanted } from '@quavella/korvane_flat/FlatAudio'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import {
  type FlatAudioRegion,
  type FlatNoteRegion,
  type FlatProject,
  plainChannel,
} from '@quavella/korvane_flat/FlatProject'
import { instrumentTypes } from '../instruments/instrumentTypes.ts'
import { around, type Supplier } from '../workshop/Supplier.ts'
import { Engine } from './Engine.ts'

type Asked<Command = FlatCommand> = Command extends FlatCommand
  ? Omit<Command, 'transaction' | 'runtime'>
  : never

/** What two tracks of a song have, one after the other. */
const presets = [
  ['volumefx', 'filterfx'],
  ['slapbackfx', 'w1limiterfx', 'roomfx'],
  ['roomfx', 'volumefx'],
  ['roomfx'],
  ['volumefx'],
  [],
]
/** Calls count, not frames: most blocks may be short. */
const blocksEach = 128
const shortBlock = 8
const left = new Float32Array(128)
const right = new Float32Array(128)

/**
 * Opens, plays and closes one song after the other, and in each changes the presets. It goes on piece by piece for as long
 * as it is asked to. The first songs are short: code that meets something new is compiled anew, so that comes first. The
 * last one stays open, and has no effects that take up memory.
 */
export function* rehearseSongs(sampleRate: number, supplier: Supplier): Generator<void> {
  for (const piecesEach of [1, 8])
    for (const project of [playedSong(), recordedSong()])
      yield* rehearseSong(sampleRate, supplier, project, presets, piecesEach)
  yield* rehearseSong(sampleRate, supplier, playedSong(), presets.slice(0, 1), Number.POSITIVE_INFINITY)
}

/** Has an engine of its own, and meets everything as a live one does. */
function* rehearseSong(
  sampleRate: number,
  supplier: Supplier,
  project: FlatProject,
  presets: readonly (readonly string[])[],
  piecesEach: number,
): Generator<void> {
  /** What has come from others, to be taken between two blocks. */
  const arrived: (() => void)[] = []
  const effects = around(supplier, (take) => (part) => void arrived.push(() => take(part)))
  const order = ({ blocks }: AudioWanted) => {
    for (const { audio, index } of blocks)
      arrived.push(() => supply({ type: 'AudioBlock', audio, index, channels: recordings[audio] ?? [] }))
  }
  const engine = new Engine(sampleRate, () => {}, { effects, order })
  const supply = (audio: AudioSupply) => engine.supply(asReceived(audio))
  const ask = (command: Asked) => engine.handle(asReceived({ transaction: 0, runtime: 0, ...command }))
  const play = () => {
    for (let i = 0; i < blocksEach; i++) {
      if (i % 8 === 4) arrived.shift()?.()
      engine.render([], left, right, i % 8 === 0 ? 128 : shortBlock, 128 * i)
    }
  }

  const sound = Float32Array.from({ length: sampleRate }, (_, at) => Math.sin(at / 9) / 4)
  const recordings = [[sound], [sound, sound]]
  for (const [audio, { length }] of recordings.entries())
    supply({ type: 'AudioAnnounce', audio, channels: length, frames: sampleRate, blockFrames: sampleRate })
  ask({ type: 'RuntimeCreate' })
  yield play()
  ask({ type: 'ProjectLoad', project })
  ask({ type: 'TransportPlay' })
  for (const [number, names] of presets.entries()) {
    const controls = { on: 1, mix: 0.5, lowcut: 30 * number }
    const inserts = names.map((name, i) => ({ id: 8 * number + i, name, controls }))
    const tracks = project.tracks.slice(0, 2).map(({ id }) => ({ id, channel: { inserts } }))
    ask({ type: 'ProjectChange', difference: { tracks } })
    for (let piece = 0; piece < piecesEach; piece++) yield play()
  }
  ask({ type: 'TransportSetCycleMode', enabled: true, startBeat: 0.5, endBeat: 1.7 })
  ask({ type: 'TransportSeek', position: 0.3 })
  for (let piece = 0; piece < piecesEach; piece++) yield play()
  ask({ type: 'TransportPause' })
  yield play()
  ask({ type: 'RuntimeDispose' })
  yield play()
}

const region: FlatAudioRegion = {
  id: 1,
  audio: 0,
  dataStart: 0,
  dataEnd: 1,
  startBeat: 0,
  length: 1000,
  fadeInBeats: 0,
  fadeOutBeats: 0,
  muted: false,
}
const cutRegion = { ...region, audio: 1, dataStart: 0.1, dataEnd: 0.9, fadeInBeats: 0.3, fadeOutBeats: 0.3 }
const notes: FlatNoteRegion = {
  id: 2,
  startBeat: 0,
  length: 1000,
  windowLength: 4,
  muted: false,
  notes: Float64Array.of(0, 1, 60, 1),
}
const channel = { ...plainChannel, volume: -1.5 }

/** On all instruments. */
const playedSong = (): FlatProject => ({
  bpm: 120.5,
  startBeat: 0,
  tracks: [...instrumentTypes.keys()].map((engine, id) => ({
    id,
    channel: { ...channel, sends: [id === 0 ? -3 : -20] },
    instrument: { engine, controls: {}, data: '', samples: {} },
    audioRegions: [cutRegion],
    noteRegions: [notes],
    automations: [],
  })),
  buses: [channel],
  master: channel,
})

const recordedSong = (): FlatProject => ({
  bpm: 120,
  startBeat: 0,
  tracks: Array.from({ length: 8 }, (_, id) => ({
    id,
    channel,
    audioRegions: [id % 2 === 0 ? region : cutRegion],
    noteRegions: [],
    automations: [],
  })),
  buses: [],
  master: plainChannel,
})

/** As it would come through a port: compiled code tells such objects from those that were written down here. */
function asReceived<Value>(value: Value): Value {
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return value
  const received = (Array.isArray(value) ? new Array(value.length) : {}) as Value
  for (const key of Object.keys(value) as (keyof Value)[]) received[key] = asReceived(value[key])
  return received
}
