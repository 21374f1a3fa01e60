import type { EngineLink } from '@quavella/korvane_audio_api/EngineHost'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import type { AudioBlob } from '@quavella/qproject/content/AudioBlob'
import { Subject } from 'rxjs'
import { SoundLink } from '../sounds/SoundLink.ts'

/** An engine that runs in a thread of its own. */
export class EnginePort implements EngineLink {
  readonly events = new Subject<FlatEvent>()
  private readonly port: MessagePort | Worker
  private readonly end: () => void
  private readonly sounds: SoundLink

  constructor(port: MessagePort | Worker, sampleRate: number, end: () => void) {
    this.port = port
    this.end = end
    const { port1, port2 } = new MessageChannel()
    port.postMessage({ type: 'Sounds', sampleRate, port: port1 }, [port1])
    this.sounds = new SoundLink(sampleRate, port2)
    port.onmessage = ({ data }: MessageEvent<FlatEvent>) => this.events.next(data)
  }

  send(command: FlatCommand): void {
    this.port.postMessage(command)
  }

  lend(audio: number, blob: AudioBlob): Promise<void> {
    return this.sounds.lend(audio, blob)
  }

  hurry(audio: number): void {
    this.sounds.hurry(audio)
  }

  takeBack(audio: number): void {
    this.sounds.takeBack(audio)
  }

  breakDown(): void {
    this.events.error(new Error('The sound engine broke down'))
  }

  close(): void {
    this.end()
    this.sounds.close()
    this.events.complete()
  }
}
