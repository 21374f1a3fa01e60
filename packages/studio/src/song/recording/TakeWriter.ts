import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { description, KeptTake } from './KeptTake.ts'
import type { TakePlace } from './Take.ts'

/** In seconds: so much of a take is lost when the page dies in the midst of it, and what a write takes. */
const pieceLength = 1
/** A busy device takes seconds for each file, but not longer for a few at once. */
const mostWrites = 3

/** Writes a take to the device while it is sung, since nobody can sing it a second time. */
export class TakeWriter extends KeptTake {
  private readonly place: TakePlace
  private readonly sampleRate: number
  private pending: BufferAudioBlob[] = []
  private pendingFrames = 0
  /** Where the next piece begins. */
  private frames = 0
  private writes = 0

  constructor(place: TakePlace, sampleRate: number, ...kept: ConstructorParameters<typeof KeptTake>) {
    super(...kept)
    this.place = place
    this.sampleRate = sampleRate
    void this.hold()
    void this.reach('sung')
  }

  add(channels: readonly Float32Array[]): void {
    const [first] = channels
    if (!first) return
    if (this.frames === 0 && this.pending.length === 0) this.describe(channels.length)
    this.pending.push(new BufferAudioBlob(channels, this.sampleRate))
    this.pendingFrames += first.length
    // A slow device gets fewer and longer pieces: it must not fall behind the singer.
    if (this.pendingFrames >= pieceLength * this.sampleRate && this.writes < mostWrites) this.flush()
  }

  /** Nothing more comes. */
  end(): void {
    this.flush()
    void this.reach('kept')
  }

  override leave(): Promise<void> {
    this.flush()
    return super.leave()
  }

  private describe(numberOfChannels: number): void {
    const { trackId, startPosition, startBeat, before, latency } = this.place
    const { sampleRate } = this
    const fields = { trackId, startPosition, startBeat, before, latency, sampleRate, numberOfChannels }
    void this.write('about', JSON.stringify(description.write(fields)))
  }

  private flush(): void {
    if (this.pending.length === 0) return
    const { channels, frames } = BufferAudioBlob.join(this.pending)
    this.pending = []
    this.pendingFrames = 0
    const piece = new Blob([...channels] as Float32Array<ArrayBuffer>[])
    this.writes++
    const name = String(this.frames).padStart(12, '0')
    this.frames += frames
    void this.write(name, piece).finally(() => {
      this.writes--
    })
  }
}
