/*
 * Checks `resample` with sounds that are formulas, so that the right value is known between frames
 * too. `recording` turns such a sound into content of twelve blocks, and the tests read it in
 * short stretches, so that many cross from one block to the next. `error` sums up the deviation
 * over a whole recording; the tests for folding and for the glide look at single samples instead.
 */
import { expect, test } from 'vitest'
import { AudioContent } from './AudioContent.ts'
import { resample } from './resample.ts'

const rate = 48000
const blockFrames = 4096
const frames = 12 * blockFrames

function recording(sound: (frame: number) => number, channels: number): AudioContent {
  const content = new AudioContent(rate, channels, frames, blockFrames)
  for (let index = 0; index < frames / blockFrames; index++) {
    const block = Float32Array.from({ length: blockFrames }, (_, i) => sound(index * blockFrames + i))
    // The right side is the left one upside down, so that mixed-up sides show.
    content.setBlock(index, [block, block.map((sample) => -sample)])
  }
  return content
}

/** Reads sound in blocks, and gives by how many decibels what is wrong in it is softer than the sound. */
function error(sound: (frame: number) => number, channels: number, speed: number): number {
  const content = recording(sound, channels)
  const [left, right] = [new Float32Array(128), new Float32Array(128)]
  let power = 0
  let wrong = 0
  // Begins off a whole frame, so that even speed 1 interpolates, and stops early enough that no
  // kernel reaches past the end.
  for (let position = 50.3; position + 300 * speed < frames; position += 128 * speed) {
    resample(content, position, speed, 128, left, right, 0)
    for (let i = 0; i < 128; i++) {
      const expected = sound(position + i * speed)
      power += expected ** 2
      wrong += ((left[i] as number) - expected) ** 2
      // Both sides count as wrong but only one as power, which makes the result up to 3 dB
      // stricter.
      wrong += ((right[i] as number) - (channels === 2 ? -expected : expected)) ** 2
    }
  }
  // -60 dB means a millionth of the power, or a thousandth of the amplitude.
  return 10 * Math.log10(wrong / power)
}

const tone = (frequency: number) => (frame: number) => Math.sin((2 * Math.PI * frequency * frame) / rate) / 2
/** From 0 to 1 within a few milliseconds. */
const swell = (frame: number) => 1 / (1 + Math.exp(-frame / 30))

// The last two would reveal a kernel chosen for the low tone alone: losing a tone a hundred times
// softer already gives about -40 dB.
test.each([
  ['low', tone(150)],
  ['high', tone(6100)],
  ['very high', tone(14_300)],
  ['low, then very high', (frame: number) => tone(150)(frame) + tone(14_300)(frame) * swell(frame - 20_000)],
  ['soft and very high above a low one', (frame: number) => tone(150)(frame) + tone(14_300)(frame) / 100],
])('a tone keeps its shape at another speed: %s', (_, sound) => {
  for (const channels of [1, 2])
    for (const speed of [0.841, 1, 1.0595]) expect(error(sound, channels, speed)).toBeLessThan(-60)
})

// These speeds take one, two and three halvings.
test.each([2.3, 4.7, 8.9])('a recording that plays %d times as fast keeps its lows', (speed) => {
  for (const channels of [1, 2]) expect(error(tone(400), channels, speed)).toBeLessThan(-60)
})

test.each([2.3, 4.7, 8.9])('what is too high at %d times the speed does not fold back', (speed) => {
  const [left, right] = [new Float32Array(128), new Float32Array(128)]
  for (const octaves of [0.7, 1.2, 1.7, 2.2, 2.7]) {
    // Above `rate / 2 / speed` a tone leaves the audible result: at speed 2.3 that is 10,435 Hz,
    // and 0.7 octaves higher 16,951 Hz.
    const frequency = (rate / 2 / speed) * 2 ** octaves
    // No recording at this rate can hold such a tone.
    if (frequency > rate / 2) continue
    const content = recording(tone(frequency), 2)
    let loudest = 0
    for (let position = 300.3; position + 300 * speed < frames; position += 128 * speed) {
      resample(content, position, speed, 128, left, right, 0)
      loudest = Math.max(loudest, ...left.map(Math.abs), ...right.map(Math.abs))
    }
    // No sample may reach a ten-thousandth of full scale.
    expect(20 * Math.log10(loudest)).toBeLessThan(-80)
  }
})

test('a glide over three octaves has no click', () => {
  const sound = tone(400)
  const content = recording(sound, 2)
  const [left, right] = [new Float32Array(32), new Float32Array(32)]
  let position = 300.3
  // Passes 1, 2, 4 and 8, and so each change in the number of halvings.
  for (let speed = 0.98; speed < 8.2; speed *= 1.005) {
    resample(content, position, speed, 32, left, right, 0)
    for (let i = 0; i < 32; i++) {
      expect(left[i]).toBeCloseTo(sound(position + i * speed), 3)
      expect(right[i]).toBeCloseTo(-sound(position + i * speed), 3)
    }
    // Goes on exactly where the last stretch ended, so a shift between two kernels would show as a
    // wrong sample.
    position += 32 * speed
  }
  // Makes sure that the glide did not run out of sound.
  expect(position).toBeLessThan(frames)
})
