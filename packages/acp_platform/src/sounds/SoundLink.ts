/*
 * Connects one engine with a worker that all links share. The constructor hands the worker the
 * engine's port and one end of a new channel; requests and answers then go through that channel.
 * Requests gather in a list until a microtask posts them, and `lend` waits under its audio number
 * until an answer comes, the worker fails to load or the link is closed.
 */
import { nameOf } from '@quavella/korvane_audio_api/sounds/audioSources'
import { type AudioBlob, BufferAudioBlob, FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { EngineArrival, Lent, SoundRequest } from './soundWorker.ts'

let worker: Worker | undefined

/** Says which audio an engine needs to the worker that keeps all of it. */
export class SoundLink {
  private readonly port: MessagePort
  private readonly waiting = new Map<number, PromiseWithResolvers<void>>()
  private readonly closed = new AbortController()
  /** What has still to be posted. */
  private requests: SoundRequest[] = []
  /** Why no audio comes any more. */
  private ended: Error | undefined

  /** `engine` leads to the engine itself. */
  constructor(sampleRate: number, engine: MessagePort) {
    const { port1, port2 } = new MessageChannel()
    const current = worker ?? new Worker(new URL('./soundWorker.ts', import.meta.url), { type: 'module' })
    worker = current
    const follow = (event: Event) => {
      // Its own errors have a message; without one, it could not be loaded.
      if ('message' in event) return
      // Each open link hears the same failure. One that hears it late must not drop a worker that
      // was started since.
      if (worker === current) worker = undefined
      this.end(new Error('What reads the audio could not be loaded'))
    }
    current.addEventListener('error', follow, { signal: this.closed.signal })
    // Both ports are transferred, so from here on the page can't use `engine` itself.
    current.postMessage({ sampleRate, engine, page: port2 } satisfies EngineArrival, [engine, port2])
    this.port = port1
    port1.onmessage = ({ data }: MessageEvent<Lent>) => this.settle(data)
  }

  async lend(audio: number, blob: AudioBlob): Promise<void> {
    if (this.ended) throw this.ended
    this.ask({ type: 'Lend', audio, name: nameOf(blob), source: sourceOf(blob) })
    // Asking first is in time: the request leaves in a microtask at the earliest, and its answer
    // arrives in a later task. If `sourceOf` throws, nothing is left waiting.
    const answer = Promise.withResolvers<void>()
    this.waiting.set(audio, answer)
    await answer.promise
  }

  hurry(audio: number): void {
    this.ask({ type: 'Hurry', audio })
  }

  takeBack(audio: number): void {
    this.ask({ type: 'TakeBack', audio })
  }

  close(): void {
    this.ask({ type: 'Close' })
    // Posted at once, because the port closes next. A microtask that is still queued then finds an
    // empty list.
    this.post()
    this.port.close()
    this.closed.abort()
    this.end(new Error('The sound engine has been closed'))
  }

  private end(reason: Error): void {
    // The first reason stays: closing after a failed load does not replace the error that `lend`
    // throws.
    this.ended ??= reason
    for (const answer of this.waiting.values()) answer.reject(reason)
    this.waiting.clear()
  }

  /** A song brings hundreds at once, which go in one message. */
  private ask(request: SoundRequest): void {
    // Only the first request of a batch queues the post, so 300 calls in a row make one message
    // with 300 entries.
    if (this.requests.length === 0) queueMicrotask(() => this.post())
    this.requests.push(request)
  }

  private post(): void {
    // Nothing is transferred, so the page keeps the samples of the buffers it lends.
    if (this.requests.length > 0) this.port.postMessage(this.requests)
    this.requests = []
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
