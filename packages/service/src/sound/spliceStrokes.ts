import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { findOnsets } from './findOnsets.ts'
import { toMono } from './soundFiles.ts'

/** All in seconds. */
const fade = 0.006
const longestAttack = 0.08
const longestJump = 0.02
const search = 0.006
/** A stroke begins a little before it is found. */
const lead = 0.004

/** A stretch of the tape: it runs unchanged from frame `source` on and is heard at frame `place`. */
interface Piece {
  readonly source: number
  readonly place: number
}

/**
 * Brings a loop of drums to another length as a tape editor would: each stroke keeps its attack and comes at its
 * new time, and what sounds between strokes is repeated or left out in places where that is hard to hear.
 */
export function spliceStrokes(loop: BufferAudioBlob, frames: number): BufferAudioBlob {
  const tape = new Tape(loop)
  const starts = findOnsets(tape.mono, loop.sampleRate).map((start) => start - tape.framesIn(lead))
  // The beginning stays where it is.
  if (!starts.some((start) => Math.abs(start) < tape.framesIn(longestAttack))) starts.unshift(0)
  const pieces = starts.flatMap((start, index) => {
    const end = starts[index + 1] ?? (starts[0] as number) + loop.frames
    const [place, next] = [start, end].map((frame) => Math.round((frame * frames) / loop.frames))
    return cutStroke(tape, start, end - start, place as number, (next as number) - (place as number))
  })
  return tape.join(pieces, frames)
}

/** Jumps as often as the stroke has to become longer or shorter, evenly behind its attack. */
function cutStroke(tape: Tape, source: number, length: number, place: number, wanted: number): Piece[] {
  const attack = Math.min(tape.framesIn(longestAttack), Math.floor(Math.min(length, wanted) / 2))
  let missing = length - wanted
  const jumps = Math.ceil(Math.abs(missing) / tape.framesIn(longestJump))
  const pieces: Piece[] = [{ source, place }]
  for (let jump = 1; jump <= jumps; jump++) {
    const last = pieces.at(-1) as Piece
    const next = Math.round(place + attack + ((wanted - attack) * jump) / (jumps + 1))
    const arrived = last.source + next - last.place
    const distance = tape.findJump(arrived, Math.round(missing / (jumps - jump + 1)))
    missing -= distance
    pieces.push({ source: arrived + distance, place: next })
  }
  return pieces
}

/** A loop whose end is followed by its beginning. */
class Tape {
  readonly mono: Float32Array
  private readonly loop: BufferAudioBlob

  constructor(loop: BufferAudioBlob) {
    this.loop = loop
    this.mono = toMono(loop)
  }

  framesIn(seconds: number): number {
    return Math.round(seconds * this.loop.sampleRate)
  }

  /** The distance near the wanted one over which a jump is heard least. */
  findJump(source: number, wanted: number): number {
    const reach = this.framesIn(search)
    let [best, distance] = [Number.NEGATIVE_INFINITY, wanted]
    for (let tried = wanted - reach; tried <= wanted + reach; tried += 2) {
      const likeness = this.compare(source, source + tried)
      if (likeness > best) [best, distance] = [likeness, tried]
    }
    return distance
  }

  /** From -1 to 1: how alike the sounds just before two frames are. */
  private compare(one: number, other: number): number {
    const { mono } = this
    const [first, second] = [wrap(one, mono.length), wrap(other, mono.length)]
    let [product, energy, otherEnergy] = [0, 1e-9, 1e-9]
    for (let back = this.framesIn(fade) * 2; back > 0; back -= 2) {
      const a = mono[first >= back ? first - back : first - back + mono.length] as number
      const b = mono[second >= back ? second - back : second - back + mono.length] as number
      product += a * b
      energy += a * a
      otherEnergy += b * b
    }
    return product / Math.sqrt(energy * otherEnergy)
  }

  /** Each piece lasts until the next one has faded in. */
  join(pieces: readonly Piece[], frames: number): BufferAudioBlob {
    const { channels, sampleRate } = this.loop
    const joined = BufferAudioBlob.create(frames, channels.length, sampleRate)
    for (const [index, piece] of pieces.entries()) {
      const first = pieces[0] as Piece
      const next = pieces[index + 1] ?? { ...first, place: first.place + frames }
      this.copy(piece, next.place - piece.place - this.framesIn(fade), joined)
      this.fadeOver(piece, next, joined)
    }
    return joined
  }

  private copy({ source, place }: Piece, length: number, target: BufferAudioBlob) {
    for (const [channel, samples] of this.loop.channels.entries()) {
      const copy = target.channels[channel] as Float32Array
      for (let frame = 0; frame < length; frame++) {
        copy[wrap(place + frame, copy.length)] = samples[wrap(source + frame, samples.length)] as number
      }
    }
  }

  /** The less alike both sounds are, the more of each it takes to keep the level. */
  private fadeOver(from: Piece, to: Piece, target: BufferAudioBlob) {
    const length = this.framesIn(fade)
    const end = from.source + to.place - from.place
    const likeness = Math.max(0, this.compare(end, to.source))
    for (let back = length; back > 0; back--) {
      const share = (length - back + 0.5) / length
      const level = Math.sqrt(share ** 2 + (1 - share) ** 2 + 2 * likeness * share * (1 - share))
      for (const [channel, samples] of this.loop.channels.entries()) {
        const copy = target.channels[channel] as Float32Array
        const leaving = samples[wrap(end - back, samples.length)] as number
        const coming = samples[wrap(to.source - back, samples.length)] as number
        copy[wrap(to.place - back, copy.length)] = (leaving * (1 - share) + coming * share) / level
      }
    }
  }
}

const wrap = (frame: number, length: number): number => ((frame % length) + length) % length
