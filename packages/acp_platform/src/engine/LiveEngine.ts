import type { EngineLink } from '@quavella/korvane_audio_api/EngineHost'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import type { AudioBlob } from '@quavella/qproject/content/AudioBlob'
import { ignored } from '@quavella/qutils/promises'
import { Subject } from 'rxjs'
import { EngineMemory, takeover } from './EngineMemory.ts'

/** The engine that is heard. Another one may take its place, and whoever speaks to it notices nothing. */
export class LiveEngine implements EngineLink {
  readonly events = new Subject<FlatEvent>()
  readonly memory = new EngineMemory()
  /** Whenever it is told something and has to sound. */
  readonly calls = new Subject<void>()
  private port: EngineLink
  /** Gets ready to take over. */
  private successor: EngineLink | undefined
  /** Before that, the engine still reports where it stood while it got ready. */
  private isInPlace = true
  private readonly lent = new Map<number, AudioBlob>()

  constructor(port: EngineLink) {
    this.port = port
    this.listenTo(port)
  }

  send(command: FlatCommand): void {
    this.memory.note(command)
    this.port.send(command)
    this.successor?.send(command)
    if (this.memory.sounding) this.calls.next()
  }

  lend(audio: number, blob: AudioBlob): Promise<void> {
    this.lent.set(audio, blob)
    const arrival = this.port.lend(audio, blob)
    if (!this.successor) return arrival
    const next = this.successor.lend(audio, blob)
    void ignored(next)
    // This engine may be closed before the audio has come.
    return arrival.catch(() => next)
  }

  hurry(audio: number): void {
    this.port.hurry(audio)
    this.successor?.hurry(audio)
  }

  takeBack(audio: number): void {
    this.lent.delete(audio)
    this.port.takeBack(audio)
    this.successor?.takeBack(audio)
  }

  /** Completes when the other engine knows all that this one does. */
  async prepare(successor: EngineLink): Promise<void> {
    this.successor = successor
    this.listenTo(successor)
    for (const command of this.memory.retell()) successor.send(command)
    await Promise.allSettled(Array.from(this.lent, ([audio, blob]) => successor.lend(audio, blob)))
  }

  dismissSuccessor(): void {
    this.successor = undefined
  }

  /** Lets the successor go on from this second of the former engine's clock, while that fades out. */
  handOver(time: number): void {
    const { port, successor, memory } = this
    if (!successor) return
    this.port = successor
    this.successor = undefined
    this.isInPlace = false
    memory.follow({ type: 'OutputReport', silent: true })
    for (const command of memory.goOn(time)) successor.send(command)
    for (const command of memory.fadeOut()) port.send(command)
  }

  close(): void {
    this.port.close()
    this.successor?.close()
    this.events.complete()
  }

  /** Answers count whoever gives them. */
  private listenTo(port: EngineLink): void {
    port.events.subscribe({
      next: (event) => {
        const isLive = port === this.port
        if (event.type === 'CommandResult') this.isInPlace ||= isLive && event.transaction === takeover
        else if (!isLive || !this.isInPlace) return
        this.memory.follow(event)
        this.events.next(event)
      },
      error: (error) => {
        if (port === this.port) this.events.error(error)
      },
    })
  }
}
