import { StorageKey } from '@quavella/acp/storage/StorageApi'
import type { FileStorage } from '@quavella/acp/storage/StorageManager'
import { Logger } from '@quavella/qlogger/Logger'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { integer, list, number, oneOf, optional, record, text } from '@quavella/qutils/codecs'
import { type Stage, stages, type Take } from './Take.ts'

const logger = new Logger('KeptTake')

export const takeFolder = 'takes'
export const description = record({
  trackId: text,
  startPosition: number,
  startBeat: optional(number),
  before: optional(list(text)),
  latency: number,
  sampleRate: integer,
  numberOfChannels: integer,
})
const progress = record({ songId: text, stage: oneOf(...stages) })

/** What the device has of a take. Only the page that holds it looks after it. */
export class KeptTake {
  readonly id: string
  /** The song that it belongs to; "" for an idea. */
  songId: string
  stage: Stage = 'kept'
  private readonly files: FileStorage
  private readonly released = Promise.withResolvers<void>()
  private written: Promise<unknown> = Promise.resolve()

  constructor(files: FileStorage, id: string, songId: string) {
    this.files = files
    this.id = id
    this.songId = songId
  }

  get isInSong(): boolean {
    return this.stage === 'placed' || this.stage === 'known'
  }

  /** Answers false when another page has it. The browser gives it back even if the page dies. */
  hold(options: LockOptions = {}): Promise<boolean> {
    return new Promise((resolve) => {
      const request = navigator.locks.request(`takes/${this.id}`, options, (lock) => {
        resolve(lock !== null)
        return lock && this.released.promise
      })
      request.catch(() => resolve(false))
    })
  }

  /** Sees how far another page has brought it. */
  async lookAgain(): Promise<this> {
    const note = await this.readNote('song')
    return note ? Object.assign(this, progress.read(JSON.parse(note))) : this
  }

  reach(stage: Stage, songId = this.songId): Promise<void> {
    this.stage = stage
    this.songId = songId
    return this.write('song', JSON.stringify(progress.write({ songId, stage })))
  }

  /** Keeps what the singer calls it. */
  name(name: string): Promise<void> {
    return this.write('name', name)
  }

  /** None when nothing of the singer has come in yet. */
  async read(): Promise<Take | undefined> {
    const about = await this.readNote('about')
    if (!about) return undefined
    const { sampleRate, numberOfChannels, ...place } = description.read(JSON.parse(about))
    const keys = (await this.findFiles()).filter(({ segments }) => /^\d+$/.test(segments.at(-1) ?? ''))
    // There are hundreds. One after the other, they would keep the singer waiting.
    const found = await Promise.all(keys.map(async (key) => (await this.files.read(key))?.arrayBuffer()))
    const pieces: BufferAudioBlob[] = []
    let end = 0
    for (const [index, bytes] of found.entries()) {
      if (!bytes) continue
      // The page may have died while it was still writing an earlier piece.
      const gap = Number(keys[index]?.segments.at(-1)) - end
      if (gap > 0) pieces.push(BufferAudioBlob.create(gap, numberOfChannels, sampleRate))
      const size = bytes.byteLength / numberOfChannels
      const channels = Array.from(
        { length: numberOfChannels },
        (_, channel) => new Float32Array(bytes, channel * size, size / 4),
      )
      pieces.push(new BufferAudioBlob(channels, sampleRate))
      end += Math.max(0, gap) + size / 4
    }
    if (end <= place.latency * sampleRate) return undefined
    const name = await this.readNote('name')
    return { ...place, name, blob: BufferAudioBlob.join(pieces) }
  }

  /** It is safe elsewhere, or not worth keeping. */
  async forget(): Promise<void> {
    await this.written
    // Without it, what is left when the page dies is no take, and goes when somebody looks for takes.
    await this.files.delete(this.keyOf('about'))
    for (const key of await this.findFiles()) await this.files.delete(key)
    this.released.resolve()
  }

  /** It stays on the device for whoever looks for it next. */
  async leave(): Promise<void> {
    await this.written
    this.released.resolve()
  }

  /** At once: on a busy device each file may take seconds. */
  protected write(name: string, content: BlobPart): Promise<void> {
    const written = this.files
      .write(this.keyOf(name), new Blob([content]))
      .catch((error) => logger.warn('Something of a take is only in memory', error))
    this.written = Promise.all([this.written, written])
    return written
  }

  /** Another page may replace it after it has been opened, and before it is read. */
  private async readNote(name: string): Promise<string | undefined> {
    const read = async () => (await this.files.read(this.keyOf(name)))?.text()
    return read().catch(read)
  }

  private keyOf(name: string): StorageKey {
    return new StorageKey(takeFolder, this.id, name)
  }

  private async findFiles(): Promise<readonly StorageKey[]> {
    await this.files.lookAgain()
    return (await this.files.listKeys())
      .filter(({ segments: [first, second] }) => first === takeFolder && second === this.id)
      .toSorted((a, b) => a.compareTo(b))
  }
}
