import { Logger } from '@quavella/qlogger/Logger'
import { type AudioBlob, BufferAudioBlob, FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { ignored } from '@quavella/qutils/promises'
import type { DecodedAudio, EngineHost } from '../EngineHost.ts'
import type { EngineInvoker } from '../EngineInvoker.ts'

const logger = new Logger('AudioLibrary')

const blockFrames = 65536
/** Files that are decoded at the same time. */
const readers = 4
/** Edits are often taken back. */
const keptMilliseconds = 10_000

class Content {
  readonly id: number
  arrival = Promise.resolve()
  uses = 0
  expiry: ReturnType<typeof setTimeout> | undefined
  released = false

  constructor(id: number) {
    this.id = id
  }
}

/**
 * The audio that one engine holds for its runtimes: sent block by block when a first one uses it, released some
 * time after the last.
 */
export class AudioLibrary {
  private readonly engine: EngineInvoker
  private readonly host: Pick<EngineHost, 'decodeAudio'>
  private readonly contents = new Map<AudioBlob, Content>()
  private readonly waiting: (() => void)[] = []
  private reading = 0
  private lastId = 0

  constructor(engine: EngineInvoker, host: Pick<EngineHost, 'decodeAudio'>) {
    this.engine = engine
    this.host = host
  }

  /** Ends one use and begins another; audio that isn't loaded has none. */
  exchange(before: AudioBlob | undefined, after: AudioBlob | undefined): void {
    if (after?.isPlayable) this.use(after)
    if (before) this.free(before)
  }

  /** The engine's number for audio in use, 0 for audio that isn't loaded. */
  numberOf(blob: AudioBlob): number {
    return this.contents.get(blob)?.id ?? 0
  }

  /** Completes when all of the audio is in the engine; fails when it can't be read. */
  arrivalOf(blob: AudioBlob): Promise<void> {
    return this.contents.get(blob)?.arrival ?? Promise.resolve()
  }

  /** Completes when all audio in use has come, or has turned out to be unreadable. */
  async settle(): Promise<void> {
    await Promise.allSettled(Array.from(this.contents.values(), ({ arrival }) => arrival))
  }

  dispose(): void {
    for (const content of this.contents.values()) {
      content.released = true
      clearTimeout(content.expiry)
    }
  }

  private use(blob: AudioBlob): void {
    let content = this.contents.get(blob)
    if (!content) {
      content = new Content(++this.lastId)
      this.contents.set(blob, content)
      content.arrival = this.send(blob, content)
      content.arrival.catch((error) => logger.warn('Audio stays silent', error))
    }
    clearTimeout(content.expiry)
    content.uses++
  }

  private free(blob: AudioBlob): void {
    const content = this.contents.get(blob)
    if (!content || --content.uses > 0) return
    content.expiry = setTimeout(() => {
      this.contents.delete(blob)
      void this.release(content)
    }, keptMilliseconds)
  }

  private async release(content: Content): Promise<void> {
    content.released = true
    // What came after the release would stay in the engine for good.
    await ignored(content.arrival)
    await ignored(this.engine.invoke({ type: 'AudioRelease', audio: content.id }))
  }

  private async send(blob: AudioBlob, content: Content): Promise<void> {
    const audio = content.id
    await this.turn()
    try {
      if (content.released) return
      const { sampleRate, numberOfChannels, frames, blocks } = await this.read(blob)
      await this.engine.invoke({
        type: 'AudioAnnounce',
        audio,
        sampleRate,
        channels: numberOfChannels,
        frames,
        blockFrames,
      })
      let index = 0
      // One block at a time is on its way, so that memory holds little twice.
      for await (const channels of blocks) {
        if (content.released) return
        const buffers = channels.map((samples) => samples.buffer)
        await this.engine.invoke({ type: 'AudioBlock', audio, index: index++, channels }, buffers)
      }
    } finally {
      this.reading--
      // The newest first: somebody may be waiting for a preview while a whole project loads.
      this.waiting.pop()?.()
    }
  }

  private async turn(): Promise<void> {
    while (this.reading >= readers) await new Promise<void>((resolve) => this.waiting.push(resolve))
    this.reading++
  }

  private async read(blob: AudioBlob): Promise<DecodedAudio> {
    if (blob instanceof FileAudioBlob) return this.host.decodeAudio(blob.filePath, blockFrames)
    if (blob instanceof BufferAudioBlob) return copyInBlocks(blob)
    throw new TypeError('Audio of an unknown kind')
  }
}

/** The project keeps its samples. */
const copyInBlocks = ({ channels, frames, sampleRate, numberOfChannels }: BufferAudioBlob): DecodedAudio => ({
  sampleRate,
  numberOfChannels,
  frames,
  blocks: (async function* () {
    for (let start = 0; start < frames; start += blockFrames)
      yield channels.map((samples) => new Float32Array(samples.subarray(start, start + blockFrames)))
  })(),
})
