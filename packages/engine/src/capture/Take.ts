import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import { add, type InputRoute } from './InputRoute.ts'

const blockFrames = 2048

export type Post = (event: FlatEvent, transfer?: ArrayBuffer[]) => void

/** The recording of one track, handed out block by block. Each block costs one allocation, since it goes away. */
export class Take {
  readonly track: number
  /** Whether any sound has come in. */
  begun = false
  private readonly runtime: number
  private readonly route: InputRoute
  private readonly post: Post
  private readonly channelCount: number
  private channels: Float32Array<ArrayBuffer>[]
  private position = 0
  private frames = 0
  private readonly latency: number
  private framesLeftOut = 0

  /** The project leaves the engine `latency` frames after it is rendered: that much later it is answered. */
  constructor(
    runtime: number,
    track: number,
    route: InputRoute,
    sampleRate: number,
    latency: number,
    post: Post,
  ) {
    this.latency = latency
    this.runtime = runtime
    this.track = track
    this.route = route
    this.post = post
    this.channelCount = 1 + Math.max(...route.wires.map((wire) => wire.destination))
    this.channels = this.emptyBlock()
    post({ type: 'AudioStreamStartEvent', runtime, track, sampleRate })
  }

  /** Takes input samples `at` to `at + frames`, which come in while the project frame `position` is rendered. */
  record(input: readonly Float32Array[], at: number, frames: number, position: number): void {
    this.begun = true
    const early = Math.min(frames, this.latency - this.framesLeftOut)
    this.framesLeftOut += early
    for (let done = early; done < frames; ) {
      if (this.frames === 0) this.position = position + done - this.latency
      const count = Math.min(frames - done, blockFrames - this.frames)
      for (let i = 0; i < this.route.wires.length; i++) {
        const wire = this.route.wires[i]
        const samples = wire && input[wire.source]
        const channel = wire && this.channels[wire.destination]
        if (samples && channel) add(samples, at + done, count, channel, this.frames)
      }
      this.frames += count
      done += count
      if (this.frames === blockFrames) this.send()
    }
  }

  stop(): void {
    if (this.frames > 0) this.send()
    this.post({ type: 'AudioStreamStopEvent', runtime: this.runtime, track: this.track })
  }

  private send(): void {
    const { runtime, track, frames } = this
    const channels =
      frames < blockFrames ? this.channels.map((samples) => samples.slice(0, frames)) : this.channels
    this.post(
      { type: 'AudioStreamFrameEvent', runtime, track, samplePosition: this.position, channels },
      channels.map((samples) => samples.buffer),
    )
    this.channels = this.emptyBlock()
    this.frames = 0
  }

  private emptyBlock(): Float32Array<ArrayBuffer>[] {
    return Array.from({ length: this.channelCount }, () => new Float32Array(blockFrames))
  }
}
