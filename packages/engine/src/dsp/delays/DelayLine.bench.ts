/*
 * Times `DelayLine.read` against a plain loop over the same sine, delays and curve. Neither reader
 * writes to its history, so every round does the same work.
 */
import { test } from 'vitest'
import { freshStock } from '../Stock.ts'
import { sincCurve } from '../sincCurve.ts'
import { DelayLine, reach } from './DelayLine.ts'

const size = 4096
const places = 2048
const taps = 2 * reach
const curve = sincCurve(reach, 1, 5)
/**
 * A row of ten weights for each fraction of a sample: index 10 is row 1, tap 0, so the curve at -4
 * - 1/2048.
 */
const weights = Float64Array.from({ length: (places + 1) * taps }, (_, i) =>
  curve((i % taps) - reach + 1 - Math.floor(i / taps) / places),
)
const past = new Float32Array(size)

/** Reads as a delay line does, with a loop over the samples that count. */
function readPlainly(block: Float32Array, delays: Float32Array): void {
  for (let i = 0; i < block.length; i++) {
    // Fixed point with 11 bits of fraction, as 2048 is 2 to the 11th. A delay of 900.5 at frame 0
    // gives -1844224: whole part -901, row 1024, halfway to the next sample.
    const place = (i << 11) - (((delays[i] as number) * places + 0.5) | 0)
    const first = size + (place >> 11) - reach + 1
    const row = (place & (places - 1)) * taps
    let sum = 0
    for (let tap = 0; tap < taps; tap++)
      sum += (past[(first + tap) & (size - 1)] as number) * (weights[row + tap] as number)
    block[i] = sum
  }
}

/** By how many frames the delay grows with each. */
test.for([0.01, 0.3])('a thousand blocks, at a drift of %f', async (drift, { bench }) => {
  // The line adds 256 spare frames, so its ring is as long as `past`.
  const line = new DelayLine(freshStock, size - 256)
  const block = new Float32Array(128)
  for (let at = 0; at < size; at += 128) {
    for (let i = 0; i < 128; i++) past[at + i] = block[i] = Math.sin((at + i) / 9)
    line.write(block, 0, 128)
  }
  const delays = Float32Array.from({ length: 128 }, (_, i) => 900 + drift * i)
  const thousand = (read: () => void) => () => {
    for (let i = 0; i < 1000; i++) read()
  }
  const written = thousand(() => line.read(block, delays, 0, 128))
  const plain = thousand(() => readPlainly(block, delays))
  await bench.compare(bench('written out', written), bench('in a loop', plain), { time: 1000 })
})
