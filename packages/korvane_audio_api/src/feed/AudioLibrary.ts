import { Logger } from '@quavella/qlogger/Logger'
import type { AudioBlob } from '@quavella/qproject/content/AudioBlob'
import { Subject } from 'rxjs'
import type { EngineLink } from '../EngineHost.ts'

const logger = new Logger('AudioLibrary')

/** Edits are often taken back. */
const keptMilliseconds = 10_000

class Content {
  readonly id: number
  arrival = Promise.resolve()
  /** Also when it can't be read. */
  hasArrived = false
  uses = 0
  expiry: ReturnType<typeof setTimeout> | undefined

  constructor(id: number) {
    this.id = id
  }
}

/** The audio that the runtimes of one engine use: lent to it with the first use, taken back some time after the last. */
export class AudioLibrary {
  /** Whenever the engine knows more audio than before. */
  readonly arrivals = new Subject<void>()
  private readonly engine: Pick<EngineLink, 'hurry' | 'lend' | 'takeBack'>
  private readonly contents = new Map<AudioBlob, Content>()
  private lastId = 0
  /** How many are on their way. */
  private coming = 0

  constructor(engine: Pick<EngineLink, 'hurry' | 'lend' | 'takeBack'>) {
    this.engine = engine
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

  /** Completes when the engine can play the audio from its beginning; fails when it can't be read. */
  arrivalOf(blob: AudioBlob): Promise<void> {
    return this.contents.get(blob)?.arrival ?? Promise.resolve()
  }

  get isWaiting(): boolean {
    return this.coming > 0
  }

  /** Lets the engine have this audio in use before all else that it waits for. */
  hurry(blob: AudioBlob): void {
    const content = this.contents.get(blob)
    if (content && !content.hasArrived) this.engine.hurry(content.id)
  }

  /** Whether the engine can play the audio at once. If not, it gets ready to. */
  prepare(blob: AudioBlob): boolean {
    this.use(blob)
    this.hurry(blob)
    this.free(blob, keptMilliseconds)
    return this.contents.get(blob)?.hasArrived ?? false
  }

  /** Completes when the engine knows all audio in use, or it has turned out to be unreadable. */
  async settle(): Promise<void> {
    await Promise.allSettled(Array.from(this.contents.values(), ({ arrival }) => arrival))
  }

  dispose(): void {
    for (const { expiry } of this.contents.values()) clearTimeout(expiry)
  }

  private use(blob: AudioBlob): void {
    const content = this.contents.get(blob) ?? this.lend(blob)
    if (content.expiry !== undefined) {
      clearTimeout(content.expiry)
      content.expiry = undefined
    }
    content.uses++
  }

  private lend(blob: AudioBlob): Content {
    const content = new Content(++this.lastId)
    this.contents.set(blob, content)
    this.coming++
    content.arrival = this.engine.lend(content.id, blob)
    void content.arrival
      .catch((error) => logger.warn('Audio stays silent', error))
      .then(() => {
        content.hasArrived = true
        this.coming--
        this.arrivals.next()
      })
    return content
  }

  /** What has not even arrived only keeps the next song waiting. */
  private free(blob: AudioBlob, kept?: number): void {
    const content = this.contents.get(blob)
    if (!content || --content.uses > 0) return
    content.expiry = setTimeout(
      () => {
        this.contents.delete(blob)
        this.engine.takeBack(content.id)
      },
      kept ?? (content.hasArrived ? keptMilliseconds : 0),
    )
  }
}
