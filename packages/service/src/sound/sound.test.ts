/*
 * Tests the making of sounds with a real drum loop and a computed tone: fitLoop has to keep
 * strokes and level when length or pitch changes, readSound has to refuse a false length, and
 * SoundCache has to keep and drop files and get over a failure. The tests share the stretcher, the
 * workers and a temporary folder, which is removed once the workers are closed.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { afterAll, expect, test } from 'vitest'
import { seedFolder } from '../catalogue/Seed.ts'
import { findOnsets } from './findOnsets.ts'
import { fitLoop } from './fitLoop.ts'
import { SoundCache } from './SoundCache.ts'
import { SoundWorkers } from './SoundWorkers.ts'
import { Stretcher } from './Stretcher.ts'
import { readSound, toMono } from './soundFiles.ts'

const folder = mkdtempSync(join(tmpdir(), 'quavella-'))
const workers = new SoundWorkers()
afterAll(async () => {
  await workers.close()
  rmSync(folder, { recursive: true })
})

const stretcher = await Stretcher.load()
/** Four beats of drums. */
const recording = join(seedFolder, 'loops/broken-street.ogg')

/**
 * The start is held at 0, as slice would count a negative one from the end; a stroke at frame 0
 * asks for -200.
 */
const loudest = (samples: Float32Array, start: number, end: number) =>
  samples.slice(Math.max(0, start), end).reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)

// A ratio of 1 takes the short way through fitLoop, which only cuts and joins the ends; the other
// two go through spliceStrokes.
test.each([0.8, 1, 1.25])('drums keep their attacks at %f times their length', async (ratio) => {
  const loop = await readSound(recording)
  const frames = Math.round(loop.frames * ratio)
  const fitted = await fitLoop(loop, { frames, semitones: 0, hasKey: false }, stretcher)
  const [before, after] = [toMono(loop), toMono(fitted)]
  expect(after).toHaveLength(frames)
  const strokes = findOnsets(before, loop.sampleRate)
  expect(strokes.length).toBeGreaterThan(4)
  for (const stroke of strokes) {
    // At a ratio of 0.8, a stroke at frame 10000 is sought at 8000, from 200 frames before to 400
    // after.
    const place = Math.round(stroke * ratio)
    const [peak, original] = [
      loudest(after, place - 200, place + 400),
      loudest(before, stroke - 200, stroke + 400),
    ]
    // 1.5 dB allows a factor of about 1.19 up or down.
    expect(Math.abs(20 * Math.log10(peak / original))).toBeLessThan(1.5)
  }
})

test.each([
  [1.2, 0],
  [1, 5],
  [0.8, -5],
])('a tone goes round evenly at %f times its length and %i semitones higher', async (ratio, semitones) => {
  const rate = 44100
  const tone = Float32Array.from(
    { length: rate * 2 },
    (_, frame) => 0.5 * Math.sin((2 * Math.PI * 220 * frame) / rate),
  )
  const frames = Math.round(tone.length * ratio)
  const fitting = { frames, semitones, hasKey: true }
  const { channels } = await fitLoop(new BufferAudioBlob([tone], rate), fitting, stretcher)
  // Two rounds in a row, so that the checks below run across the seam too.
  const twice = Float32Array.from([...(channels[0] as Float32Array), ...(channels[0] as Float32Array)])
  const steps = twice.map((sample, frame) => Math.abs(sample - (twice[frame - 1] ?? sample)))
  const frequency = 220 * 2 ** (semitones / 12)
  // The steepest step of a sine is its amplitude times 2 pi times frequency over rate, about
  // 0.0157 at 220 Hz. With 15 % to spare the limit is 0.018, which a click would exceed.
  expect(loudest(steps, 0, steps.length)).toBeLessThan((0.5 * 2 * Math.PI * frequency * 1.15) / rate)
  // The lowest tone, about 165 Hz, has a period of some 268 frames, so each window of 1000 holds
  // several peaks near 0.5.
  for (let start = 0; start < twice.length - 1000; start += 1000) {
    expect(loudest(twice, start, start + 1000)).toBeGreaterThan(0.4)
  }
  // Each cycle crosses zero upwards once, so crossings per second give the frequency.
  const rises = twice.filter((sample, frame) => sample >= 0 && (twice[frame - 1] ?? 0) < 0).length
  expect(Math.abs(rises / (twice.length / rate) - frequency)).toBeLessThan(2)
})

test('a small file that claims to be very long fills no memory', async () => {
  const file = readFileSync(recording)
  // An Ogg page holds its end position in 64 bits, little-endian, from byte 6 on; that of the last
  // page tells the length of the whole.
  file.writeBigInt64LE(BigInt(file.length) * 8000n, file.lastIndexOf('OggS') + 6)
  const lie = join(folder, 'lie.ogg')
  writeFileSync(lie, file)
  await expect(readSound(lie)).rejects.toThrow('too long')
})

test('a cache keeps what was used last, and no halves of a process that was killed', async () => {
  const place = join(folder, 'cache')
  const first = new SoundCache(place, workers, 1e9, 1)
  const waiter = { once: () => {} }
  const task = { source: recording, beats: 4, semitones: 0, hasKey: false }
  const get = (cache: SoundCache, tempo: number) => cache.get('fitRecording', { ...task, tempo }, waiter)
  const files = [await get(first, 100), await get(first, 110), await get(first, 120)]
  // Asking again makes 100 the one used last, though it was made first.
  await get(first, 100)
  writeFileSync(join(place, `${'0'.repeat(64)}.ogg.part`), 'half')
  const second = new SoundCache(place, workers, 150_000, 1)
  expect(await get(second, 100)).toBe(files[0])
  const newest = await get(second, 130)
  // Four tempos were asked for, so fewer than four files means that something was dropped. Polling
  // leaves time for a removal after get has answered.
  await expect.poll(() => readdirSync(place).length).toBeLessThan(4)
  expect(readdirSync(place)).toContain(newest)
  expect(readdirSync(place)).not.toContain(`${'0'.repeat(64)}.ogg.part`)
})

test('a sound that cannot be made fails for all who wait, and the next one is made', async () => {
  const cache = new SoundCache(join(folder, 'broken'), workers, 1e9)
  const waiter = { once: () => {} }
  const task = { beats: 4, tempo: 100, semitones: 0, hasKey: false }
  // Both ask for the same task before either has failed.
  const broken = [1, 2].map(() => cache.get('fitRecording', { ...task, source: 'gone' }, waiter))
  expect((await Promise.allSettled(broken)).map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  expect(await cache.get('fitRecording', { ...task, source: recording }, waiter)).toMatch(/ogg$/)
})
