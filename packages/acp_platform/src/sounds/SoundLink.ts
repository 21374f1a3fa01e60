import { nameOf } from '@quavella/korvane_audio_api/sounds/audioSources'
import { type AudioBlob, BufferAudioBlob, FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { EngineArrival, Lent, SoundRequest } from './soundWorker.ts'

let worker: Worker | undefined

/** Says which audio an engine needs to the worker that keeps all of it. */
export class SoundLink {
  private readonly port: MessagePort
  private readonly waiting = new Map<number, PromiseWithResolvers<void>>()

  /** `engine` leads to the engine itself. */
  constructor(sampleRate: number, engine: MessagePort) {
    const { port1, port2 } = new MessageChannel()
    worker ??= new Worker(new URL('./soundWorker.ts', import.meta.url), { type: 'module' })
    worker.postMessage({ sampleRate, engine, page: port2 } satisfies EngineArrival, [engine, port2])
    this.port = port1
    port1.onmessage = ({ data }: MessageEvent<Lent>) => this.settle(data)
  }

  async lend(audio: number, blob: AudioBlob): Promise<void> {
    this.ask({ type: 'Lend', audio, name: nameOf(blob), source: sourceOf(blob) })
    const answer = Promise.withResolvers<void>()
    this.waiting.set(audio, answer)
    await answer.promise
  }

  takeBack(audio: number): void {
    this.ask({ type: 'TakeBack', audio })
  }

  close(): void {
    this.ask({ type: 'Close' })
    this.port.close()
    for (const answer of this.waiting.values()) answer.reject(new Error('The sound engine has been closed'))
  }

  private ask(request: SoundRequest): void {
    this.port.postMessage(request)
  }

  private settle({ audio, error }: Lent): void {
    const answer = this.waiting.get(audio)
    this.waiting.delete(audio)
    if (error === undefined) answer?.resolve()
    else answer?.reject(error)
  }
}

function sourceOf(blob: AudioBlob): (SoundRequest & { type: 'Lend' })['source'] {
  if (blob instanceof FileAudioBlob) return blob.filePath
  if (!(blob instanceof BufferAudioBlob)) throw new TypeError('Audio of an unknown kind')
  const { channels, sampleRate } = blob
  return { channels, sampleRate }
}
