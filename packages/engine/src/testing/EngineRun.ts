import type { AudioSupply } from '@quavella/korvane_flat/FlatAudio'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import {
  type FlatAudioRegion,
  type FlatChannel,
  type FlatNoteRegion,
  type FlatProject,
  type FlatTrack,
  plainChannel,
} from '@quavella/korvane_flat/FlatProject'
import { RateConverter } from '../audio/RateConverter.ts'
import { Engine } from '../runtime/Engine.ts'

export const sampleRate = 48000

/** A command as its sender writes it. */
export type Asked<Command> = Command extends FlatCommand ? Omit<Command, 'transaction'> : never

/** An engine under test with what it said and the time it has run. */
export class EngineRun {
  readonly events: FlatEvent[] = []
  private readonly engine: Engine
  private frames = 0
  private transactions = 0

  constructor(suppliers?: ConstructorParameters<typeof Engine>[2]) {
    this.engine = new Engine(sampleRate, (event) => void this.events.push(event), suppliers)
  }

  /** Fails when the command does. */
  ask(command: Asked<FlatCommand>): void {
    const transaction = ++this.transactions
    this.engine.handle({ ...command, transaction } as FlatCommand)
    const answer = this.events.findLast((event) => event.type === 'CommandResult')
    if (answer?.transaction !== transaction) throw new Error(`No answer to ${command.type}`)
    if (answer.error) throw new Error(answer.error)
  }

  /** Makes runtime 1 with this project, ready to play. */
  open(tracks: readonly Partial<FlatTrack>[], rest: Partial<FlatProject> = {}, runtime = 1): this {
    this.ask({ type: 'RuntimeCreate', runtime })
    this.ask({ type: 'ProjectLoad', runtime, project: project(tracks, rest) })
    return this
  }

  audio(audio: number, samples: Float32Array | readonly Float32Array[], rate = sampleRate): this {
    const channels = convert(samples instanceof Float32Array ? [samples] : samples, rate)
    const frames = channels[0]?.length ?? 0
    const shape = { channels: channels.length, frames, blockFrames: frames }
    this.supply({ type: 'AudioAnnounce', audio, ...shape })
    this.supply({ type: 'AudioBlock', audio, index: 0, channels })
    return this
  }

  supply(supply: AudioSupply): void {
    this.engine.supply(supply)
  }

  /** Left and right of the next frames, rendered in blocks as a live host does. */
  render(frames: number, input: readonly Float32Array[] = []): [Float32Array, Float32Array] {
    const left = new Float32Array(frames)
    const right = new Float32Array(frames)
    for (let at = 0; at < frames; at += 128) {
      const end = Math.min(frames, at + 128)
      const inputs = input.map((samples) => samples.subarray(at, end))
      this.renderBlock(left.subarray(at, end), right.subarray(at, end), inputs)
    }
    return [left, right]
  }

  /** Adds the next block to what is there. */
  renderBlock(left: Float32Array, right: Float32Array, input: readonly Float32Array[] = []): void {
    this.engine.render(input, left, right, left.length, this.frames)
    this.frames += left.length
  }

  play(frames: number, runtime = 1): [Float32Array, Float32Array] {
    this.ask({ type: 'TransportPlay', runtime })
    return this.render(frames)
  }

  /** As when the device stops. */
  rest(): void {
    this.engine.rest()
  }

  reports(runtime = 1) {
    return this.events
      .filter((event) => event.type === 'TransportReport')
      .filter((event) => event.runtime === runtime)
  }
}

/** As whoever reads a file does for the engine. */
function convert(channels: readonly Float32Array[], rate: number): readonly Float32Array[] {
  const frames = channels[0]?.length ?? 0
  const converter = new RateConverter(rate, sampleRate, channels.length)
  converter.push(channels)
  converter.end()
  return rate === sampleRate
    ? channels
    : (converter.pull(RateConverter.framesOf(frames, rate, sampleRate)) ?? [])
}

export const channel = (settings: Partial<FlatChannel> = {}): FlatChannel => ({
  ...plainChannel,
  ...settings,
})

export const project = (
  tracks: readonly Partial<FlatTrack>[],
  rest: Partial<FlatProject> = {},
): FlatProject => ({
  bpm: 120,
  startBeat: 0,
  buses: [],
  master: channel(),
  ...rest,
  tracks: tracks.map((track, i) => ({
    id: i + 1,
    channel: unity,
    audioRegions: [],
    noteRegions: [],
    automations: [],
    ...track,
  })),
})

/** A track channel that gives its input back at its own level. */
export const unity = channel({ volume: 20 * Math.log10(Math.SQRT2) })

/** Audio 1 from beat 0, a second of it. */
export const audioRegion = (region: Partial<FlatAudioRegion> = {}): FlatAudioRegion => ({
  id: 1,
  audio: 1,
  dataStart: 0,
  dataEnd: 1,
  startBeat: 0,
  length: 2,
  fadeInBeats: 0,
  fadeOutBeats: 0,
  muted: false,
  ...region,
})

export const noteRegion = (region: Partial<FlatNoteRegion> = {}): FlatNoteRegion => ({
  id: 1,
  startBeat: 0,
  length: 4,
  windowLength: 4,
  muted: false,
  notes: new Float64Array(0),
  ...region,
})

export const sine = (frequency: number, frames: number, level = 0.5, rate = sampleRate) =>
  Float32Array.from({ length: frames }, (_, i) => level * Math.sin((2 * Math.PI * frequency * i) / rate))

/** Silence with a sample of 1 at each place. */
export const impulses = (frames: number, ...places: number[]) => {
  const samples = new Float32Array(frames)
  for (const place of places) samples[place] = 1
  return samples
}

/** Where samples rise above a threshold. */
export const peaksOf = (samples: Float32Array, threshold = 0.5) =>
  [...samples.keys()].filter((i) => Math.abs(samples[i] as number) > threshold)

/** Level of one frequency, by correlation over the whole length. */
export const levelAt = (frequency: number, samples: Float32Array) => {
  let re = 0
  let im = 0
  samples.forEach((sample, i) => {
    re += sample * Math.cos((2 * Math.PI * frequency * i) / sampleRate)
    im += sample * Math.sin((2 * Math.PI * frequency * i) / sampleRate)
  })
  return (2 * Math.hypot(re, im)) / samples.length
}

export const largestStep = (samples: Float32Array) => {
  let largest = 0
  for (let i = 1; i < samples.length; i++)
    largest = Math.max(largest, Math.abs((samples[i] as number) - (samples[i - 1] as number)))
  return largest
}
