import { plainChannel } from '@quavella/korvane_flat/FlatProject'
import { AudioContent } from '../audio/AudioContent.ts'
import { AudioContents } from '../audio/AudioContents.ts'
import { effectTypes } from '../effects/effectTypes.ts'
import { atOnce, type Supplier } from '../effects/Supplier.ts'
import { instrumentTypes } from '../instruments/instrumentTypes.ts'
import { Runtime } from './Runtime.ts'

/** After so many blocks most of the work has been compiled for speed. */
const blocks = 16
/** What is compiled for the only effect of its kind has to be compiled anew for the next one. */
const rounds = 2
const left = new Float32Array(128)
const right = new Float32Array(128)

/**
 * Plays a little song, then every effect for a moment, unheard. Code takes up to fifty times as long when it runs for
 * the first time, which would tear a hole in the sound of whoever tries effects during playback. `whenQuiet` gives the
 * time for each piece.
 */
export function rehearse(
  sampleRate: number,
  supplier: Supplier,
  whenQuiet: (play: () => void) => void,
): void {
  const clock = { sampleRate, beatsPerSecond: 2, beat: 0, playing: false }
  const effects = Array.from({ length: rounds }, () => [...effectTypes.values()]).flat()
  const next = () => {
    const type = effects.pop()
    if (!type) return
    supplier.order(type.name, {}, (stock) =>
      whenQuiet(() => {
        const effect = type.create(clock, stock, {})
        for (let i = 0; i < blocks; i++) {
          for (let at = 0; at < 128; at++) left[at] = right[at] = Math.sin(i + at / 9) / 4
          effect.process(left, right, 128)
        }
        next()
      }),
    )
  }
  whenQuiet(() => {
    playSong(sampleRate)
    next()
  })
}

/** A recording, and a note on every instrument; then they get effects. */
function playSong(sampleRate: number): void {
  const contents = new AudioContents()
  const recording = new AudioContent(sampleRate, 1, sampleRate, sampleRate)
  recording.setBlock(0, [new Float32Array(sampleRate).fill(0.1)])
  contents.announce(1, recording)
  const place = { startBeat: 0, length: 4, muted: false }
  const audioRegion = { id: 1, audio: 1, dataStart: 0, dataEnd: 1, fadeInBeats: 0, fadeOutBeats: 0, ...place }
  const noteRegion = { id: 2, windowLength: 4, notes: Float64Array.of(0, 1, 60, 1), ...place }
  const channel = { ...plainChannel, sends: [0] }
  const tracks = [...instrumentTypes.keys()].map((engine, id) => ({
    id,
    channel,
    instrument: { engine, controls: {}, data: '', samples: {} },
    audioRegions: [audioRegion],
    noteRegions: [noteRegion],
    automations: [],
  }))
  const runtime = new Runtime(0, sampleRate, contents, atOnce, () => {})
  runtime.load({ bpm: 120, startBeat: 0, tracks, buses: [plainChannel], master: plainChannel })
  runtime.play()
  for (let round = 0; round < rounds; round++) {
    for (let i = 0; i < blocks; i++) runtime.render([], left, right, 128, 0)
    const inserts = ['volumefx', 'filterfx'].map((name, i) => ({ id: 2 * round + i, name, controls: {} }))
    runtime.change({ tracks: tracks.map(({ id }) => ({ id, channel: { inserts } })) })
  }
}
