import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'

interface Biquad {
  readonly b: readonly [number, number, number]
  readonly a: readonly [number, number]
}

/** The two filters of ITU-R BS.1770: the head's shelf, and what the ear leaves out below. */
function loudnessFilters(sampleRate: number): readonly Biquad[] {
  const shelf = Math.tan((Math.PI * 1681.974450955533) / sampleRate)
  const q = 0.7071752369554196
  const high = 10 ** (3.999843853973347 / 20)
  const band = high ** 0.4996667741545416
  const shelfScale = 1 + shelf / q + shelf * shelf
  const cut = Math.tan((Math.PI * 38.13547087602444) / sampleRate)
  const cutQ = 0.5003270373238773
  const cutScale = 1 + cut / cutQ + cut * cut
  return [
    {
      b: [
        (high + (band * shelf) / q + shelf * shelf) / shelfScale,
        (2 * (shelf * shelf - high)) / shelfScale,
        (high - (band * shelf) / q + shelf * shelf) / shelfScale,
      ],
      a: [(2 * (shelf * shelf - 1)) / shelfScale, (1 - shelf / q + shelf * shelf) / shelfScale],
    },
    { b: [1, -2, 1], a: [(2 * (cut * cut - 1)) / cutScale, (1 - cut / cutQ + cut * cut) / cutScale] },
  ]
}

function filter(samples: Float32Array, { b, a }: Biquad): Float32Array {
  let [x1, x2, y1, y2] = [0, 0, 0, 0]
  return samples.map((x) => {
    const y = b[0] * x + b[1] * x1 + b[2] * x2 - a[0] * y1 - a[1] * y2
    x2 = x1
    x1 = x
    y2 = y1
    y1 = y
    return y
  })
}

const toLufs = (power: number) => -0.691 + 10 * Math.log10(power)
const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length

/** Integrated loudness by ITU-R BS.1770 in LUFS; -Infinity for silence. A mono sound counts on both sides. */
export function loudnessOf({ channels, sampleRate }: BufferAudioBlob): number {
  const filters = loudnessFilters(sampleRate)
  const sides = channels.length === 1 ? [channels[0], channels[0]] : channels
  const heard = sides.map((side) => filters.reduce(filter, side as Float32Array))
  const step = Math.round(sampleRate / 10)
  const frames = heard[0]?.length ?? 0
  const tenths = Array.from({ length: Math.max(1, Math.floor(frames / step)) }, (_, i) =>
    heard.reduce((sum, side) => sum + powerOf(side.subarray(i * step, (i + 1) * step)), 0),
  )
  const blocks =
    tenths.length < 4 ? [mean(tenths)] : tenths.slice(3).map((_, i) => mean(tenths.slice(i, i + 4)))
  const audible = blocks.filter((power) => toLufs(power) > -70)
  if (audible.length === 0) return Number.NEGATIVE_INFINITY
  const gate = toLufs(mean(audible)) - 10
  return toLufs(mean(audible.filter((power) => toLufs(power) > gate)))
}

const powerOf = (samples: Float32Array) =>
  samples.reduce((sum, sample) => sum + sample * sample, 0) / Math.max(1, samples.length)

export const peakOf = ({ channels }: BufferAudioBlob): number =>
  channels.reduce((peak, samples) => samples.reduce((max, x) => Math.max(max, Math.abs(x)), peak), 0)

const partials = [1, 2, 3, 4]
/** Its hum before a string has settled. */
const attackSeconds = 0.03

/**
 * By how many cents a tone is sharp of the frequency that it should have, up to half a semitone. Its lowest partials
 * count by their power as long as the tone sounds, so that vibrato and beats cancel out.
 */
export function centsOff(sound: BufferAudioBlob, frequency: number): number {
  const { sampleRate } = sound
  const mono = mixDown(sound.channels).subarray(Math.round(attackSeconds * sampleRate))
  const turns = partials
    .filter((n) => n * frequency < sampleRate / 2.5)
    .map((n) => ({ n, ...drift(mono, (n * frequency) / sampleRate, sampleRate / frequency) }))
  const power = turns.reduce((sum, turn) => sum + turn.power, 0)
  return turns.reduce((sum, { n, cycles, power: own }) => {
    const cents = 1200 * Math.log2(1 + (cycles * sampleRate) / (n * frequency))
    return sum + (cents * own) / power
  }, 0)
}

/** How many cycles a sample a partial runs ahead of its place, told by how its phase turns. */
function drift(samples: Float32Array, cyclesPerSample: number, period: number) {
  const length = Math.round(Math.max(1500, 6 * period))
  const hop = Math.round(length / 8)
  const turn = 2 * Math.PI * cyclesPerSample
  let [re, im] = [0, 0]
  let before: readonly [number, number] | undefined
  for (let start = 0; start + length <= samples.length; start += hop) {
    let [x, y] = [0, 0]
    for (let i = 0; i < length; i++) {
      const weighted = (samples[start + i] as number) * (1 - Math.cos((2 * Math.PI * i) / length))
      x += weighted * Math.cos(turn * (start + i))
      y -= weighted * Math.sin(turn * (start + i))
    }
    if (before) {
      re += x * before[0] + y * before[1]
      im += y * before[0] - x * before[1]
    }
    before = [x, y]
  }
  return { cycles: Math.atan2(im, re) / (2 * Math.PI * hop), power: Math.hypot(re, im) + 1e-12 }
}

const mixDown = (channels: readonly Float32Array[]): Float32Array =>
  (channels[0] as Float32Array).map(
    (_, i) => channels.reduce((sum, side) => sum + (side[i] as number), 0) / channels.length,
  )
