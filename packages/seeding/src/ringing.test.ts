/*
 * Feeds letRing synthetic strings whose fall in decibels a second is known. A slow fall must give
 * a shortened sound with a level loop and a matching diesIn, a fast one a short sound without a
 * loop.
 */
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { expect, test } from 'vitest'
import { levelOf } from './hearing.ts'
import { letRing } from './ringing.ts'

const sampleRate = 44100

/** A string whose partials fall by so many decibels a second. */
const struck = (fall: number, seconds = 12) =>
  new BufferAudioBlob(
    [
      Float32Array.from({ length: seconds * sampleRate }, (_, i) => {
        const time = i / sampleRate
        const tone = [1, 2, 3].reduce((sum, n) => sum + Math.sin(2 * Math.PI * 82.4 * n * time) / n, 0)
        return 0.3 * tone * 10 ** ((-fall * time) / 20)
      }),
    ],
    sampleRate,
  )

test.each([3, 9])('a string that falls by %i dB a second goes on falling so', (fall) => {
  const { sound, loop } = letRing(struck(fall), 3.4)
  expect(sound.duration).toBeLessThan(3.5)
  // Within half a second: 60 / 3 gives 20 seconds, 60 / 9 about 6.7.
  expect(loop?.diesIn).toBeCloseTo(60 / fall, 0)
  const [samples] = sound.channels as [Float32Array]
  const levelAt = (seconds: number) => {
    const start = Math.round(seconds * sampleRate)
    return levelOf(samples.subarray(start - 2000, start + 2000))
  }
  // The player lowers the loop, which itself keeps its level.
  const { start = 0, end = 0 } = loop ?? {}
  expect(levelAt(end) - levelAt(start)).toBeCloseTo(0, 0)
  expect(levelAt(start - 1) - levelAt(start)).toBeCloseTo(fall, 0)
})

// At 40 dB a second the string is 64 dB down after about 1.6 seconds, before the 3.4 asked for, so
// letRing cuts and fades it there.
test('what is silent soon just ends', () => {
  const { sound, loop } = letRing(struck(40), 3.4)
  expect(loop).toBeUndefined()
  expect(sound.duration).toBeLessThan(2)
  expect(sound.channels[0]?.at(-1)).toBeCloseTo(0, 5)
})
