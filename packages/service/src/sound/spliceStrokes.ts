import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { findOnsets } from './findOnsets.ts'

/** All in seconds. */
const fade = 0.006
const longestAttack = 0.08
const longestJump = 0.02
const search = 0.006
/** A stroke begins a little before it is found. */
const lead = 0.004

/**
 * Brings a loop of drums to another length as a tape editor would: each stroke keeps its attack and comes at its
 * new time, and what sounds between strokes is repeated or left out in places where that is hard to hear.
 */
export function spliceStrokes(loop: BufferAudioBlob, frames: number): BufferAudioBlob {
  const { sampleRate } = loop
  const inFrames = (seconds: number) => Math.round(seconds * sampleRate)
  const total = loop.frames
  const mono = Float32Array.from({ length: total }, (_, frame) =>
    loop.channels.reduce((sum, samples) => sum + (samples[frame] as number), 0),
  )
  const starts = findOnsets(mono, sampleRate).map((start) => start - inFrames(lead))
  if (starts.length === 0) starts.push(0)
  const result = BufferAudioBlob.create(frames, loop.channels.length, sampleRate)
  const fadeFrames = inFrames(fade)
  const at = (frame: number, length: number) => ((frame % length) + length) % length

  const copy = (from: number, to: number, length: number) => {
    for (const [channel, samples] of loop.channels.entries()) {
      const target = result.channels[channel] as Float32Array
      for (let frame = -fadeFrames; frame < length; frame++) {
        const gainIn = frame < 0 ? (frame + fadeFrames + 0.5) / fadeFrames : 1
        const left = length - frame
        const gainOut = left <= fadeFrames ? (left - 0.5) / fadeFrames : 1
        const place = at(to + frame, frames)
        target[place] =
          (target[place] as number) + (samples[at(from + frame, total)] as number) * gainIn * gainOut
      }
    }
  }
  /** How alike two places are, just before them. */
  const likeness = (one: number, other: number) => {
    let [product, energy] = [0, 1e-9]
    for (let frame = -2 * fadeFrames; frame < 0; frame += 2) {
      const [a, b] = [mono[at(one + frame, total)] as number, mono[at(other + frame, total)] as number]
      product += a * b
      energy += b * b
    }
    return product / Math.sqrt(energy)
  }
  const findJump = (place: number, wanted: number) => {
    let [best, jump] = [Number.NEGATIVE_INFINITY, wanted]
    for (let tried = wanted - inFrames(search); tried <= wanted + inFrames(search); tried += 2) {
      const value = likeness(place, place + tried)
      if (value > best) [best, jump] = [value, tried]
    }
    return jump
  }

  for (const [index, start] of starts.entries()) {
    const end = starts[index + 1] ?? (starts[0] as number) + total
    const place = Math.round((start * frames) / total)
    const length = Math.round((end * frames) / total) - place
    const attack = Math.min(inFrames(longestAttack), Math.floor(Math.min(end - start, length) / 2))
    let missing = end - start - length
    const jumps = Math.ceil(Math.abs(missing) / inFrames(longestJump))
    const step = (length - attack) / (jumps + 1)
    let [from, to] = [start, place]
    for (let jump = 1; jump <= jumps; jump++) {
      const next = Math.round(place + attack + step * jump)
      copy(from, to, next - to)
      const arrived = from + next - to
      const leap = findJump(arrived, Math.round(missing / (jumps - jump + 1)))
      missing -= leap
      from = arrived + leap
      to = next
    }
    copy(from, to, place + length - to)
  }
  return result
}
