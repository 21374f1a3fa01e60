/*
 * Measures how long `resample` takes, first against a plain loop that does comparable work, then
 * at four speeds on noise. `recording` makes content of a single block, and each timed function
 * reads a thousand stretches of 128 samples from it, one behind the other. `readPlainly` works out
 * its weights before the timing starts and keeps its samples in the shared `window`, which it
 * halves in place.
 */
import { test } from 'vitest'
import { sincCurve } from '../dsp/sincCurve.ts'
import { AudioContent } from './AudioContent.ts'
import { resample } from './resample.ts'

/**
 * 2 ** 11: the shift by 11 in the loop depends on it.
 */
const places = 2048
const window = new Float32Array(1024)

/** The work of `resample`, with a loop over the samples that count, one side after the other. */
function readPlainly(speed: number) {
  // Just one halving, which is enough for the speeds in `rows`.
  const halves = speed >= 2 ? 2 : 1
  const step = speed / halves
  // Speeds 0.9, 1.4 and 2.5 give 16, 24 and 20 taps. The last is so low because its step is only
  // 1.25.
  const taps = 4 * Math.ceil(4 * step)
  const curve = sincCurve(8, 0.94, 7)
  const weights = Float32Array.from({ length: places * taps }, (_, i) =>
    curve(((i % taps) - taps / 2 + 1 - Math.floor(i / taps) / places) / Math.max(1, step)),
  )
  return (content: AudioContent, position: number, sides: readonly Float32Array[]) => {
    const first = Math.floor(position)
    for (let side = 0; side < content.channels; side++) {
      const into = sides[side] as Float32Array
      // At speed 2.5 this reads 320 + 40 + 30 = 390 samples, well within the window. The 30 are
      // what `halve` looks at beyond its last pair.
      content.read(side, first, Math.ceil(speed * into.length) + halves * taps + 30, window)
      if (halves === 2) halve(window, Math.ceil(step * into.length) + taps)
      for (let i = 0; i < into.length; i++) {
        const place = ((position - first + i * step) * places) | 0
        const row = (place & (places - 1)) * taps
        let sum = 0
        for (let tap = 0; tap < taps; tap++)
          sum += (window[(place >> 11) + tap] as number) * (weights[row + tap] as number)
        into[i] = sum
      }
    }
    if (content.channels === 1) sides[1]?.set(sides[0] as Float32Array)
  }
}

/**
 * Odd distances only: at even ones the sinc of a half band is zero, except in the middle, which
 * `halve` weighs with a half.
 */
const halfWeights = Float64Array.from([1, 3, 5, 7, 9, 11, 13, 15], sincCurve(16, 0.5, 7))

/**
 * Works in place, since sample `at` follows from those at `2 * at` up to `2 * at + 30`, and none
 * of these has been overwritten yet.
 */
function halve(samples: Float32Array, count: number): void {
  for (let at = 0; at < count; at++) {
    const middle = 2 * at + 15
    let sum = (samples[middle] as number) / 2
    for (let i = 0; i < halfWeights.length; i++) {
      const before = samples[middle - 2 * i - 1] as number
      sum += (before + (samples[middle + 2 * i + 1] as number)) * (halfWeights[i] as number)
    }
    samples[at] = sum
  }
}

const rows = [1, 2].flatMap((channels) => [0.9, 1.4, 2.5].map((speed) => ({ channels, speed })))

function recording(channels: number, frames: number, sound: (frame: number) => number): AudioContent {
  const content = new AudioContent(48000, channels, frames, frames)
  const samples = Float32Array.from({ length: frames }, (_, i) => sound(i))
  content.setBlock(0, [samples, samples])
  return content
}

test.for(rows)('a thousand blocks, channels: $channels, speed: $speed', async (row, { bench }) => {
  const { channels, speed } = row
  // Enough for the fastest row: 1000 * 128 * 2.5 = 320,000 frames.
  const content = recording(channels, 400_000, (i) => Math.sin(i / 9))
  const [left, right] = [new Float32Array(128), new Float32Array(128)]
  const plain = readPlainly(speed)
  const thousand = (read: (position: number) => void) => () => {
    // The fraction keeps positions off whole frames.
    for (let i = 0; i < 1000; i++) read(i * 128 * speed + 0.3)
  }
  const byKernel = thousand((position) => resample(content, position, speed, 128, left, right, 0))
  const looped = thousand((position) => plain(content, position, [left, right]))
  await bench.compare(bench('by the kernel', byKernel), bench('in a loop', looped), { time: 1000 })
})

test('a thousand blocks of a bright stereo recording', async ({ bench }) => {
  // At speed 8 a thousand blocks take 1,024,000 frames. Noise has as much treble as bass.
  const content = recording(2, 1_100_000, () => Math.random() - 0.5)
  const [left, right] = [new Float32Array(128), new Float32Array(128)]
  const thousand = (speed: number) => () => {
    // Without the 0.3, speed 1 would merely copy.
    for (let i = 0; i < 1000; i++) resample(content, i * 128 * speed + 0.3, speed, 128, left, right, 0)
  }
  await bench.compare(
    bench('at its own speed', thousand(1)),
    bench('an octave up', thousand(2)),
    bench('two octaves up', thousand(4)),
    bench('three octaves up', thousand(8)),
    { time: 1000 },
  )
})
