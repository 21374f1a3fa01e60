/*
 * Measures how long `BlockTransform` takes beside a plain transform that gives the same spectrum
 * in the same order. Both runs go forward, copy the spectrum and come back, on the same samples
 * and shared buffers, so what differs is the transform itself. The plain one scatters its input to
 * mirrored places, joins groups of one, two, four and more in place, and applies the order by
 * height while it copies values out or in.
 */
import { test } from 'vitest'
import { BlockTransform } from './BlockTransform.ts'

/** The same transform in the plainest form: it joins values by twos, in one loop for all passes. */
class PlainTransform {
  private readonly frames: number
  private readonly real: Float64Array
  private readonly imaginary: Float64Array
  /** For each value its place before the first pass. */
  private readonly mirrored: Uint32Array
  private readonly cosines: Float64Array
  private readonly sines: Float64Array

  constructor(frames: number) {
    this.frames = frames
    this.real = new Float64Array(frames)
    this.imaginary = new Float64Array(frames)
    this.mirrored = new Uint32Array(frames)
    // Halves the mirrored place of `i >> 1` and lets the lowest bit of `i` in at the top: with 8
    // frames, 3 gives (4 + 8) >> 1 = 6, so 011 becomes 110.
    for (let i = 1; i < frames; i++)
      this.mirrored[i] = ((this.mirrored[i >> 1] as number) + (i % 2) * frames) >> 1
    // One table has two uses: entry `i` turns sample `i` by up to a quarter, and strides through
    // the whole table give the turns of the passes.
    const angles = Float64Array.from({ length: 2 * frames }, (_, i) => (Math.PI * i) / (2 * frames))
    this.cosines = angles.map(Math.cos)
    this.sines = angles.map(Math.sin)
  }

  forward(samples: Float32Array, spectrum: Float32Array): void {
    const { frames, real, imaginary, mirrored, cosines, sines } = this
    for (let i = 0; i < frames; i++) {
      const at = mirrored[i] as number
      real[at] = (samples[i] as number) * (cosines[i] as number)
      imaginary[at] = -(samples[i] as number) * (sines[i] as number)
    }
    this.join(real, imaginary)
    for (let i = 0; i < frames; i++) {
      const at = 2 * heightOf(i, frames)
      spectrum[at] = real[i] as number
      spectrum[at + 1] = imaginary[i] as number
    }
  }

  inverse(spectrum: Float64Array, first: Float32Array, rest: Float32Array): void {
    const { frames, real, imaginary, mirrored, cosines, sines } = this
    for (let i = 0; i < frames; i++) {
      const at = 2 * heightOf(i, frames)
      real[mirrored[i] as number] = spectrum[at] as number
      imaginary[mirrored[i] as number] = spectrum[at + 1] as number
    }
    // With the real and imaginary parts exchanged, the forward passes run backwards, so no second
    // loop is needed.
    this.join(imaginary, real)
    for (let i = 0; i < frames; i++) {
      const re = (real[i] as number) / frames
      const im = (imaginary[i] as number) / frames
      const cos = cosines[i] as number
      const sin = sines[i] as number
      // Has to read `rest` before the next line replaces it with the half for the following block.
      first[i] = (rest[i] as number) + re * cos - im * sin
      rest[i] = -(im * cos + re * sin)
    }
  }

  private join(real: Float64Array, imaginary: Float64Array): void {
    const { frames, cosines, sines } = this
    for (let group = 1; group < frames; group *= 2)
      for (let start = 0; start < frames; start += 2 * group)
        for (let a = start, turn = 0; a < start + group; a++, turn += (2 * frames) / group) {
          const b = a + group
          const cos = cosines[turn] as number
          const sin = sines[turn] as number
          const re = (real[b] as number) * cos + (imaginary[b] as number) * sin
          const im = (imaginary[b] as number) * cos - (real[b] as number) * sin
          real[b] = (real[a] as number) - re
          imaginary[b] = (imaginary[a] as number) - im
          real[a] = (real[a] as number) + re
          imaginary[a] = (imaginary[a] as number) + im
        }
  }
}

/**
 * The upper half holds negative frequencies, which fall between the positive ones: with 8 frames
 * the places 0, 7, 1, 6 get the heights 0, 1, 2, 3.
 */
const heightOf = (i: number, frames: number) => (i < frames / 2 ? 2 * i : 2 * (frames - i) - 1)

test.for([128, 512, 2048, 8192])('there and back with %i frames', async (frames, { bench }) => {
  const samples = Float32Array.from({ length: frames }, (_, i) => Math.sin(i * i))
  const spectrum = new Float32Array(2 * frames)
  const product = new Float64Array(2 * frames)
  const first = new Float32Array(frames)
  const rest = new Float32Array(frames)
  const values = new Float64Array(2 * frames)
  const transform = new BlockTransform(frames)
  const plain = new PlainTransform(frames)
  const often = (run: () => void) => () => {
    // Every size handles 65536 frames in a run: 512 rounds of 128, or 8 of 8192.
    for (let done = 0; done < 2 ** 16; done += frames) run()
  }
  const written = often(() => {
    for (let step = 0; step < transform.steps; step++) transform.forward(step, samples, values, spectrum)
    product.set(spectrum)
    for (let step = 0; step < transform.steps; step++) transform.inverse(step, product, values, first, rest)
  })
  const looped = often(() => {
    plain.forward(samples, spectrum)
    product.set(spectrum)
    plain.inverse(product, first, rest)
  })
  await bench.compare(bench('written out', written), bench('in a loop', looped), { time: 1000 })
})
