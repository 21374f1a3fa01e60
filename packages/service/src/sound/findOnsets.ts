/** Frames in which the energy is taken together, at 44100 a second about 3 ms. */
const hop = 128
/** Seconds between two strokes at least. */
const closest = 0.05
/** By how much louder than just before a stroke begins, in powers of e. */
const rise = 0.7

/** Where in a mono sound that goes round and round strokes begin. */
export function findOnsets(samples: Float32Array, sampleRate: number): number[] {
  const count = Math.floor(samples.length / hop)
  const energies = Float32Array.from({ length: count }, (_, index) => {
    let energy = 0
    // Steps between neighbours stress the highs, in which strokes stand out.
    for (let frame = index * hop; frame < (index + 1) * hop; frame++) {
      const step = (samples[frame] as number) - (samples[(frame || samples.length) - 1] as number)
      energy += step * step
    }
    return energy
  })
  const loudest = energies.reduce((most, energy) => Math.max(most, energy), 0)
  const levels = energies.map((energy) => Math.log(energy + loudest * 1e-4))
  const level = (index: number) => levels[(index + count) % count] as number
  const rises = levels.map((now, index) => now - (level(index - 1) + level(index - 2) + level(index - 3)) / 3)
  const distance = Math.round((closest * sampleRate) / hop)
  const isStroke = (_: number, index: number) => {
    const own = rises[index] as number
    if (own < rise) return false
    for (let other = 1; other <= distance; other++) {
      if ((rises[(index + other) % count] as number) > own) return false
      if ((rises[(index - other + count) % count] as number) >= own) return false
    }
    return true
  }
  return Array.from(rises.keys())
    .filter((index) => isStroke(0, index))
    .map((index) => index * hop)
}

/** Seconds in which a drum has given most of its highs. */
const stroke = 0.05
const drumShare = 0.75

/** Whether nearly all that is bright in a sound comes from strokes: true for drums, never for voices or strings. */
export function isDrums(samples: Float32Array, sampleRate: number): boolean {
  let [all, inStrokes, end] = [0, 0, 0]
  const onsets = findOnsets(samples, sampleRate)
  let next = 0
  for (let frame = 1; frame < samples.length; frame++) {
    if (frame >= (onsets[next] ?? Infinity) - hop) end = (onsets[next++] as number) + stroke * sampleRate
    const energy = ((samples[frame] as number) - (samples[frame - 1] as number)) ** 2
    all += energy
    if (frame < end) inStrokes += energy
  }
  return onsets.length > 1 && inStrokes > drumShare * all
}
