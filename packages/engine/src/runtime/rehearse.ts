import { plainChannel } from '@quavella/korvane_flat/FlatProject'
import type { Effect } from '../effects/Effect.ts'
import { effectTypes } from '../effects/effectTypes.ts'
import type { Supplier } from '../effects/Supplier.ts'
import { instrumentTypes } from '../instruments/instrumentTypes.ts'
import { LateClock } from '../time/LateClock.ts'
import { RuntimeClock } from '../time/RuntimeClock.ts'
import { Engine } from './Engine.ts'

/** After so many blocks most of the work has been compiled for speed. That counts calls, too: most blocks may be short. */
const blocks = 512
const shortBlock = 16
/**
 * What is compiled for the only effect of its kind has to be compiled anew for the next one. Until then it leaves waste
 * behind with every sample, and to collect that takes a third of a block.
 */
const rounds = 4
/** What the song's tracks have, one after the other. */
const presets = [['volumefx', 'filterfx'], ['slapbackfx', 'roomfx'], ['volumefx'], []]
/** One of each kind: what was compiled for speed is thrown away with the last object that uses it. */
const rehearsed = new Map<string, Effect>()
const left = new Float32Array(128)
const right = new Float32Array(128)

/**
 * Plays every effect for a moment, and with them a little song, unheard. Code takes up to fifty times as long when it runs
 * for the first time, which would tear a hole in the sound of whoever tries effects during playback. `whenIdle` gives the
 * time for each piece.
 */
export function rehearse(sampleRate: number, supplier: Supplier, whenIdle: (play: () => void) => void): void {
  // What is compiled for other clocks than those of a song would be thrown away with its first sound.
  const clock = new RuntimeClock(sampleRate)
  const effects = Array.from({ length: rounds }, () => [...effectTypes.values()]).flat()
  const playSong = openSong(sampleRate, supplier, effects.length)
  const next = () => {
    const type = effects.pop()
    if (!type) return
    supplier.order(type.name, {}, (stock) =>
      whenIdle(() => {
        playSong()
        const effect = type.create(new LateClock(clock), stock, {})
        for (let i = 0; i < blocks; i++) {
          const frames = i % 8 === 0 ? 128 : shortBlock
          clock.set(128 * i, frames)
          for (let at = 0; at < frames; at++) left[at] = right[at] = Math.sin(i + at / 9) / 4
          effect.process(left, right, frames)
        }
        stock.release?.()
        rehearsed.set(type.name, effect)
        next()
      }),
    )
  }
  whenIdle(next)
}

/** A recording, and a note on every instrument, while the presets change. Gives what plays the next of so many pieces. */
function openSong(sampleRate: number, supplier: Supplier, pieces: number): () => void {
  /** What has come from the supplier. A live engine, too, gets it between two blocks. */
  const arrived: (() => void)[] = []
  const effects: Supplier = {
    order: (effect, values, take) =>
      supplier.order(effect, values, (stock) => void arrived.push(() => take(stock))),
  }
  const engine = new Engine(sampleRate, () => {}, { effects })
  const audio = { audio: 1, channels: 1, frames: sampleRate, blockFrames: sampleRate }
  engine.supply({ type: 'AudioAnnounce', ...audio })
  engine.supply({
    type: 'AudioBlock',
    audio: 1,
    index: 0,
    channels: [new Float32Array(sampleRate).fill(0.1)],
  })
  const place = { startBeat: 0, length: 4, muted: false }
  const audioRegion = { id: 1, audio: 1, dataStart: 0, dataEnd: 1, fadeInBeats: 0, fadeOutBeats: 0, ...place }
  const noteRegion = { id: 2, windowLength: 4, notes: Float64Array.of(0, 1, 60, 1), ...place }
  const tracks = [...instrumentTypes.keys()].map((engine, id) => ({
    id,
    channel: { ...plainChannel, sends: [id === 0 ? 0 : -20] },
    instrument: { engine, controls: {}, data: '', samples: {} },
    audioRegions: [audioRegion],
    noteRegions: [noteRegion],
    automations: [],
  }))
  const project = { bpm: 120, startBeat: 0, tracks, buses: [plainChannel], master: plainChannel }
  const song = { transaction: 0, runtime: 0 }
  engine.handle({ ...song, type: 'RuntimeCreate' })
  engine.handle({ ...song, type: 'ProjectLoad', project })
  engine.handle({ ...song, type: 'TransportPlay' })

  const change = (preset: readonly string[], number: number) => {
    const inserts = preset.map((name, i) => ({ id: 2 * number + i, name, controls: {} }))
    const changed = tracks.map(({ id }) => ({ id, channel: { inserts } }))
    engine.handle({ ...song, type: 'ProjectChange', difference: { tracks: changed } })
  }
  const piecesEach = Math.floor(pieces / presets.length)
  let piece = 0
  return () => {
    const preset = presets[piece / piecesEach]
    if (preset) change(preset, piece / piecesEach)
    piece++
    arrived.shift()?.()
    for (let i = 0; i < 16; i++) engine.render([], left, right, shortBlock, 0)
  }
}
