import { move } from '../../kernels/kernels.ts'
import { longestLine, type NetworkPlace } from '../../kernels/networks.ts'
import type { Stock } from '../Stock.ts'

const count = 16
/** Seconds of the lines in the largest room. Neighbours, which hear each other first, are far apart. */
const lengths = Array.from({ length: count }, (_, line) => longestLine * 0.315 ** (((line * 5) % count) / 15))
/** Seconds after which each line is heard, those with even numbers at the left. */
const distances = Array.from({ length: count }, (_, line) => 0.012 + 0.0032 * ((line * 7) % count))
/** The sooner a line is heard, the louder, as walls are. */
const levels = distances.map((seconds, line) => Math.sqrt(0.0017 / seconds) * (line % 3 === 1 ? -0.5 : 0.5))
/** Where the decay of high tones is measured. */
const highTone = 5000
/** How often a second the slowest pairs of lines turn into each other, and by how much more the next ones do. */
const slowest = 0.35
const faster = 0.035
/** Where they begin: x and y. */
const directions = Array.from({ length: count }, (_, line) =>
  line % 2 === 0 ? Math.cos(line / 5) : Math.sin((line - 1) / 5),
)
const crossfadeSeconds = 0.06

/**
 * The reverberation of a room: sixteen delay lines that feed each other, behind a smear of the attacks. They are heard
 * where the first walls would be. Pairs of them turn into each other all the time, so that no tone stays and rings.
 */
export class FeedbackDelayNetwork {
  private readonly sampleRate: number
  private readonly place: NetworkPlace
  private wantedSize = 1
  private size = 0
  /** The share of the former size that is still heard. */
  private rest = 0

  constructor(stock: Stock, sampleRate: number) {
    this.sampleRate = sampleRate
    this.place = stock.network(sampleRate)
    this.reset()
  }

  /**
   * `size` is a share of the largest room, at least 0.3, `decay` the seconds until the sound has sunk by 60 dB,
   * `brightness` the share of them that high tones have.
   */
  tune(size: number, decay: number, brightness: number): void {
    this.wantedSize = size
    const { networks, index } = this.place
    const angle = (2 * Math.PI * highTone) / this.sampleRate
    for (let line = 0; line < count; line++) {
      const gain = 10 ** ((-3 * size * (lengths[line] as number)) / decay)
      // A lowpass of one pole that lets the lowest tones through, and this share of the high one.
      const high = gain ** (1 / brightness - 1)
      const bend = 1 - high * high
      const middle = 1 - high * high * Math.cos(angle)
      const pole = bend / (middle + Math.sqrt(middle * middle - bend * bend))
      networks.tune(index, line, (gain * (1 - pole)) / Math.sqrt(8), pole)
    }
  }

  /** Replaces the sound by its reverberation. */
  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { place } = this
    const before = this.resize(frames)
    move(left, place.left, frames)
    move(right, place.right, frames)
    place.networks.process(place.index, frames, before, this.rest)
    move(place.left, left, frames)
    move(place.right, right, frames)
  }

  reset(): void {
    const { networks, index } = this.place
    networks.reset(index)
    for (let line = 0; line < count; line++) {
      const turn = (2 * Math.PI * (slowest + faster * line)) / this.sampleRate
      networks.begin(index, line, levels[line] as number, turn, directions[line] as number)
    }
    this.size = 0
    this.rest = 0
  }

  /** Lets a new size take over in a crossfade, which keeps its pitch. Gives the former one's share before the block. */
  private resize(frames: number): number {
    if (this.rest === 0 && this.size !== this.wantedSize) {
      this.rest = this.size === 0 ? 0 : 1
      this.size = this.wantedSize
      this.moveLines()
    }
    const before = this.rest
    this.rest = Math.max(0, before - frames / (crossfadeSeconds * this.sampleRate))
    return before
  }

  private moveLines(): void {
    const { networks, index } = this.place
    const framesOf = (seconds = 0) => this.size * seconds * this.sampleRate
    for (let line = 0; line < count; line++)
      networks.move(index, line, framesOf(distances[line]), framesOf(lengths[line]))
  }
}
