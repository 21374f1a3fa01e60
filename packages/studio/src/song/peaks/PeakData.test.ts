/*
 * Checks that peaks survive every way of storing and drawing them: several channels, appended
 * portions, coarse and fine zoom, and a start within the audio.
 */
import { expect, test } from 'vitest'
import { PeakData } from './PeakData.ts'

const rate = 48_000
const tone = (seconds: number, level: number) => new Float32Array(seconds * rate).fill(level)

test('shows the loudest sample of any channel at each zoom', () => {
  const peaks = PeakData.create()
    .append([tone(1, 0.2), tone(1, -0.5)], 0, rate)
    .append([tone(1, 0.1), tone(1, 0)], rate, rate)
  expect(peaks.lengthInSeconds).toBeCloseTo(2)
  for (const step of [0.0001, 0.001, 0.01, 0.25, 1]) {
    const count = Math.round(2 / step)
    const drawn = peaks.maxSamplesInRange(count, step, 0)
    expect(drawn[Math.floor(count / 4)]).toBeCloseTo(0.5)
    // With a step of 1 there are just two parts, and rounding 1.5 up would point past the last.
    expect(drawn[Math.ceil((count * 3) / 4) - (step === 1 ? 1 : 0)]).toBeCloseTo(0.1)
  }
  // Only the first stretch, from 1.5 to 2.5, still meets audio; those beyond the end are 0.
  expect([...peaks.maxSamplesInRange(3, 1, 1.5)]).toEqual([expect.closeTo(0.1), 0, 0])
})

test('one click shows at every zoom and in any portions', () => {
  for (const sampleRate of [44_100, 48_000, 96_000]) {
    const samples = new Float32Array(sampleRate)
    samples[12_345] = 0.9
    let peaks = PeakData.create()
    for (let start = 0; start < samples.length; start += 777) {
      // At 48,000 a finest bucket has 24 samples, so portions of 777 often end inside one, and the
      // next must not overwrite its peak.
      peaks = peaks.append([samples.subarray(start, start + 777)], start, sampleRate)
    }
    for (const step of [0.0005, 0.002, 0.01, 0.1]) {
      const drawn = peaks.maxSamplesInRange(Math.round(1 / step), step, 0)
      const shown = [...drawn.keys()].filter((part) => (drawn[part] as number) > 0)
      expect(shown).toHaveLength(1)
      // Bounds are rounded to whole buckets, so the click may show up to about one part beside its
      // place.
      expect(Math.abs((shown[0] as number) + 0.5 - 12_345 / sampleRate / step)).toBeLessThan(1.01)
    }
  }
})

test('a region that begins later leaves out what lies before it', () => {
  const samples = tone(1, 0.3)
  const peaks = PeakData.create().append([samples], 0, rate, 0.75)
  expect(peaks.lengthInSeconds).toBeCloseTo(0.25)
  expect(() => peaks.append([samples], -1, rate)).toThrow('samplePosition must be non-negative')
})
