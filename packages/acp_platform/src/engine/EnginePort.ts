import type { EngineLink } from '@quavella/korvane_audio_api/EngineHost'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import { Subject } from 'rxjs'

/** An engine that runs in a thread of its own. */
export class EnginePort implements EngineLink {
  readonly events = new Subject<FlatEvent>()
  private readonly port: MessagePort | Worker
  private readonly end: () => void

  constructor(port: MessagePort | Worker, end: () => void) {
    this.port = port
    this.end = end
    port.onmessage = ({ data }: MessageEvent<FlatEvent>) => this.events.next(data)
  }

  send(command: FlatCommand, transfer: readonly ArrayBuffer[] = []): void {
    this.port.postMessage(command, [...transfer])
  }

  breakDown(): void {
    this.events.error(new Error('The sound engine broke down'))
  }

  close(): void {
    this.end()
    this.events.complete()
  }
}
