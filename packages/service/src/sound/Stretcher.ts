import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'

/** The exports of the stretcher's compiled core. */
interface Core {
  readonly HEAP8: Int8Array
  _presetDefault(channels: number, sampleRate: number): void
  /** Gives the place of the first channel's input; the other inputs and then the outputs follow. */
  _setBuffers(channels: number, frames: number): number
  _inputLatency(): number
  _outputLatency(): number
  _setTransposeFactor(factor: number, tonalityLimit: number): void
  _seek(frames: number, rate: number): void
  _process(inputFrames: number, outputFrames: number): void
}

interface Processor {
  readonly wasmModule?: Core
}

export interface StretchInput {
  readonly sampleRate: number
  readonly numberOfChannels: number
  /** Completes when all frames before this one can be read. */
  load?(end: number): Promise<void>
  /** Copies the input from a frame on, which may lie before the beginning or after the end. */
  read(channel: number, start: number, target: Float32Array): void
}

interface Stretching {
  /** How many frames are to come, from the input's beginning. */
  readonly frames: number
  /** Output frames for each input frame. */
  readonly timeRatio: number
  readonly frequencyRatio: number
}

const blockFrames = 4096
/** Hertz above which a shift keeps the timbre's place instead of the intervals. */
const tonalityLimit = 8000

/** Changes length and pitch of a sound independently. */
export class Stretcher {
  private readonly core: Core

  private constructor(core: Core) {
    this.core = core
  }

  static async load(): Promise<Stretcher> {
    return new Stretcher(await loadCore())
  }

  /** One sound at a time. */
  stretch(input: StretchInput, stretching: Stretching): DecodedAudio {
    const { sampleRate, numberOfChannels } = input
    return { sampleRate, numberOfChannels, frames: stretching.frames, blocks: this.blocks(input, stretching) }
  }

  private async *blocks(
    input: StretchInput,
    { frames, timeRatio, frequencyRatio }: Stretching,
  ): AsyncGenerator<Float32Array<ArrayBuffer>[]> {
    const { core } = this
    const { sampleRate, numberOfChannels } = input
    core._presetDefault(numberOfChannels, sampleRate)
    core._setTransposeFactor(frequencyRatio, tonalityLimit / sampleRate)
    const [ahead, late] = [core._inputLatency(), core._outputLatency()]
    const size = Math.max(blockFrames, Math.ceil(blockFrames / timeRatio) + 1, ahead + late)
    const place = core._setBuffers(numberOfChannels, size)
    const channels = Array.from({ length: numberOfChannels }, (_, channel) => channel)
    const buffer = (index: number, length: number) =>
      new Float32Array(core.HEAP8.buffer, place + index * size * 4, length)
    const feed = async (start: number, end: number) => {
      await input.load?.(end)
      for (const channel of channels) input.read(channel, start, buffer(channel, end - start))
    }

    await feed(-late, ahead)
    core._seek(ahead + late, 1 / timeRatio)
    let fed = 0
    for (let at = -late; at < frames; at += blockFrames) {
      const count = Math.min(blockFrames, frames - at)
      const wanted = Math.round((at + late + count) / timeRatio)
      await feed(ahead + fed, ahead + wanted)
      core._process(wanted - fed, count)
      fed = wanted
      const first = Math.max(0, -at)
      if (first < count)
        yield channels.map((channel) => buffer(numberOfChannels + channel, count).slice(first))
    }
  }
}

/** The core is written for the audio thread of a page, where it announces itself once it is ready. */
async function loadCore(): Promise<Core> {
  const { promise, resolve } = Promise.withResolvers<Core>()
  const place = globalThis as unknown as Record<string, unknown>
  place.AudioWorkletProcessor = class {
    readonly port = { postMessage: () => resolve((this as Processor).wasmModule as Core) }
  }
  place.sampleRate = 48000
  place.registerProcessor = (_: string, Made: new (options: object) => Processor) => new Made({})
  try {
    // @ts-expect-error: it comes without types
    await import('signalsmith-stretch')
    return await promise
  } finally {
    for (const name of ['AudioWorkletProcessor', 'sampleRate', 'registerProcessor']) delete place[name]
  }
}
