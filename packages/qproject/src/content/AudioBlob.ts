import { data, valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'

/** Audio in one of its forms: samples in memory, a file that the engine reads itself, or a placeholder. */
export interface AudioBlob {
  /** Samples for each channel. */
  readonly frames: number
  readonly sampleRate: number
  readonly numberOfChannels: number
  /** In seconds. */
  readonly duration: number
  /** Samples held in memory. */
  readonly memorySize: number
  readonly isPlayable: boolean
  /** What only the engine needs to know. */
  readonly engineData: JsonObject
}

/** Equal only when it is the same: samples are never compared. */
export class BufferAudioBlob implements AudioBlob {
  /** One array for each channel, all of the same length. */
  readonly channels: readonly Float32Array[]
  readonly sampleRate: number
  readonly isPlayable = true
  readonly engineData = {}

  constructor(channels: readonly Float32Array[], sampleRate: number) {
    this.channels = channels
    this.sampleRate = sampleRate
  }

  static create(frames: number, numberOfChannels: number, sampleRate: number): BufferAudioBlob {
    const channels = Array.from({ length: numberOfChannels }, () => new Float32Array(frames))
    return new BufferAudioBlob(channels, sampleRate)
  }

  /** One after another; the sample rate is the first one's, and mono sounds on all channels. */
  static join(blobs: readonly BufferAudioBlob[]): BufferAudioBlob {
    const [first] = blobs
    const frames = blobs.reduce((sum, blob) => sum + blob.frames, 0)
    if (!first || frames === 0) return new BufferAudioBlob([], 44100)
    const numberOfChannels = Math.max(...blobs.map((blob) => blob.numberOfChannels))
    const joined = BufferAudioBlob.create(frames, numberOfChannels, first.sampleRate)
    let start = 0
    for (const blob of blobs) {
      for (const [index, samples] of blob.upmix(numberOfChannels).channels.entries()) {
        joined.channels[index]?.set(samples, start)
      }
      start += blob.frames
    }
    return joined
  }

  get frames(): number {
    return this.channels[0]?.length ?? 0
  }

  get numberOfChannels(): number {
    return this.channels.length
  }

  get duration(): number {
    return this.frames / this.sampleRate
  }

  get memorySize(): number {
    return this.frames * this.numberOfChannels
  }

  /** With this number of channels, the present ones taken in turn. */
  upmix(numberOfChannels: number): BufferAudioBlob {
    if (numberOfChannels === this.numberOfChannels) return this
    const channels = Array.from({ length: numberOfChannels }, (_, index) => {
      const channel = this.channels[index % this.numberOfChannels]
      if (!channel) throw new RangeError('The audio has no channels')
      return channel.slice()
    })
    return new BufferAudioBlob(channels, this.sampleRate)
  }
}

interface AudioShape {
  duration: number
  frames: number
  sampleRate: number
  numberOfChannels: number
}

/** Samples that stay in a file. Equal only when it is the same. */
export class FileAudioBlob extends data<{ filePath: string } & AudioShape>() implements AudioBlob {
  get memorySize(): number {
    return 0
  }

  get isPlayable(): boolean {
    return true
  }

  get engineData(): JsonObject {
    return { filePath: this.filePath }
  }
}

/** Audio that is still to come, or that could not be had; what is known of its shape. */
export class NonLoadedAudioBlob
  extends valueData<AudioShape & { failedLoading: boolean }>()
  implements AudioBlob
{
  static readonly unknown = new NonLoadedAudioBlob({
    duration: 0,
    frames: 0,
    sampleRate: 0,
    numberOfChannels: 0,
    failedLoading: false,
  })

  get memorySize(): number {
    return 0
  }

  get isPlayable(): boolean {
    return false
  }

  get engineData(): JsonObject {
    return {}
  }
}
