/*
 * Plays one instrument by itself, without an engine around it, and gives its sound as arrays. The
 * run creates the instrument with a clock and a store of audio that both sides share; its other
 * methods change or play that instrument and return the run, so that calls chain. Rendering moves
 * the clock on, so each render continues where the last one ended, and notes start or stop between
 * renders. The key map builders at the end make matching input for `load`.
 */
import { AudioContent } from '../audio/AudioContent.ts'
import { AudioContents } from '../audio/AudioContents.ts'
import type { Instrument } from '../instruments/Instrument.ts'
import { instrumentTypes } from '../instruments/instrumentTypes.ts'
import { sampleRate } from './EngineRun.ts'

export type Settings = Readonly<Record<string, number>>

/** An instrument under test, at 120 beats a minute. */
export class InstrumentRun {
  readonly clock = { sampleRate, beatsPerSecond: 2, beat: 0, playing: true }
  readonly contents = new AudioContents()
  readonly instrument: Instrument

  constructor(name: string, settings: Settings = {}) {
    const instrument = instrumentTypes.get(name)?.create(this.clock, this.contents)
    if (!instrument) throw new Error(`No such instrument: ${name}`)
    this.instrument = instrument
    this.set(settings)
  }

  set(settings: Settings): this {
    for (const [name, value] of Object.entries(settings)) this.instrument.setParam(name, value)
    return this
  }

  /** Gives a sampled instrument its key map. Each sample's audio has the number of its place in `audio`. */
  load(keyMap: object, ...audio: readonly Float32Array[]): this {
    // Maps the text by which a key map names a sample to the number under which its audio is
    // announced: two recordings give `{ '0': 0, '1': 1 }`.
    const samples = Object.fromEntries(audio.map((_, i) => [`${i}`, i]))
    for (const [i, recording] of audio.entries()) {
      const content = new AudioContent(sampleRate, 1, recording.length, recording.length)
      content.setBlock(0, [recording])
      this.contents.announce(i, content)
    }
    // An instrument without `setData` ignores the key map and raises no error.
    this.instrument.setData?.(JSON.stringify(keyMap), samples)
    return this
  }

  /**
   * With the default id, `stop(60)` ends what `start(60)` began. Notes of the same pitch need ids
   * of their own to be stopped one by one.
   */
  start(pitch: number, velocity = 1, id = pitch): this {
    this.instrument.startNote(id, pitch, velocity)
    return this
  }

  stop(id: number): this {
    this.instrument.stopNote(id, 'release')
    return this
  }

  /** The left channel of the next seconds. */
  render(seconds: number, blockFrames = 128): Float32Array {
    return this.renderStereo(seconds, blockFrames)[0]
  }

  renderStereo(seconds: number, blockFrames = 128): [Float32Array, Float32Array] {
    const frames = Math.round(seconds * sampleRate)
    const left = new Float32Array(frames)
    const right = new Float32Array(frames)
    for (let at = 0; at < frames; at += blockFrames) {
      // The last block may be shorter: 300 frames come as 128, 128 and 44.
      const end = Math.min(frames, at + blockFrames)
      this.instrument.render(left.subarray(at, end), right.subarray(at, end), 0, end - at)
      // Moves on only after the block, because `beat` belongs to the block's first frame. Half a
      // second adds one beat.
      this.clock.beat += ((end - at) / sampleRate) * this.clock.beatsPerSecond
    }
    return [left, right]
  }
}

type Texts = Readonly<Record<string, string>>

/** A sample as key maps write it; its audio is the one at that place. */
export const keyMapSample = (place: number, fields: Texts = {}) => ({
  name: `${place}`,
  engineData: { filePath: `${place}` },
  volume: '0.0',
  pan: '0.5',
  oneshot: 'false',
  detune: '1.0',
  offset: '0.0',
  fadeinduration: '0.0',
  fadeoutduration: '0.0',
  crossfade: '0.0',
  crossfadetype: 'linear',
  root: 'C3',
  ...fields,
})

export const keyMapZone = (sample: number, fields: Texts = {}) => ({
  key: 'CM2-G8',
  velocity: '0-1',
  sample: `${sample}`,
  ...fields,
})

/** One looped recording over all keys. */
export const loopedSine = (() => {
  // One second long, so the loop from 0.5 to 0.9 holds 176 whole periods of 440 Hz and 1408 of
  // 3520 Hz, and its ends meet without a jump.
  const recording = Float32Array.from(
    { length: sampleRate },
    (_, i) =>
      0.5 * Math.sin((2 * Math.PI * 440 * i) / sampleRate) +
      0.1 * Math.sin((2 * Math.PI * 3520 * i) / sampleRate),
  )
  const keyMap = { samples: [keyMapSample(0, { root: 'A3', loop: '0.5-0.9' })], zones: [keyMapZone(0)] }
  return { keyMap, recording }
})()
