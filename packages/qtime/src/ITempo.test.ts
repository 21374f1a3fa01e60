/*
 * Checks the conversion between beats and seconds, the equality of tempos, and the wording of
 * lengths, which runs through CompositeDuration and NoteFraction.
 */
import { describe, expect, test } from 'vitest'
import { ITempo } from './ITempo.ts'
import { TimeSignature, TS_3_4, TS_6_8 } from './TimeSignature.ts'

test('a pickup lies before beat 0', () => {
  // At 120 bpm there are 2 beats a second, so with the start at beat −1, beat 0 falls at (0 + 1) /
  // 2 = 0.5 seconds.
  const tempo = new ITempo(120, -1)
  expect(tempo.positionToBeat(0)).toBe(-1)
  expect(tempo.beatToPosition(0)).toBe(0.5)
  expect(tempo.beatToPosition(4)).toBe(2.5)
  // `toBe` tells −0 from 0, so this fails if the constructor stops adding 0.
  expect(new ITempo(120, -0).startBeat).toBe(0)
})

test('beats survive the way through seconds', () => {
  for (const bpm of [60, 90, 100, 117.3, 140]) {
    const tempo = new ITempo(bpm, -3)
    for (let beat = -3; beat < 500; beat += 0.7) {
      // Adding 0.7 over and over gathers floating-point error. Six decimals clear it and stay
      // within the ten that positionToBeat keeps.
      const rounded = Number(beat.toFixed(6))
      expect(tempo.positionToBeat(tempo.beatToPosition(rounded))).toBe(rounded)
    }
  }
})

test('equality sees bpm, start beat and metre', () => {
  const tempo = new ITempo(100, -2, TS_6_8)
  expect(tempo.setBpm(90).setBpm(100).equals(tempo)).toBe(true)
  expect(tempo.setBpm(90)).toMatchObject({
    bpm: 90,
    beatsPerSecond: 1.5,
    startBeat: -2,
    timeSignature: TS_6_8,
  })
  // Each of these differs from `tempo` in just one of the three properties.
  for (const other of [new ITempo(90, -2, TS_6_8), new ITempo(100, 0, TS_6_8), new ITempo(100, -2, TS_3_4)]) {
    expect(tempo.equals(other)).toBe(false)
  }
})

describe('a length in words', () => {
  test.each([
    ['4/4', 4, '1 bar'],
    ['4/4', 8, '2 bars'],
    ['4/4', 1, '1/4 note'],
    ['4/4', 0.5, '1/8 note'],
    ['4/4', 5.5, '1 bar 1/4 dot note'],
    ['4/4', 3.9, '1/2 dot note'],
    ['4/4', 0.01, '0'],
    ['4/4', 0, '0'],
    ['6/8', 3, '1/4 dot note'],
    ['6/8', 6, '1 bar'],
    ['9/4', 4, '1 note'],
    ['9/4', 8, '2 notes'],
    ['9/4', 6, '1 1/2 note'],
    ['9/4', 17, '1 bar 2 notes'],
    ['4/4', 4 + 1 / 3, '1 bar 1/8 trip note'],
    ['2/4', 8 / 3, '1 bar 1/4 trip note'],
    ['4/4', 0.6666666667, '1/4 trip note'],
    ['4/4', 0.3333333333, '1/8 trip note'],
    ['3/4', 2.9999999999, '1 bar'],
  ])('in %s: %d beats are "%s"', (code, beats, text) => {
    // For 6 beats in 9/4 there is no full bar. 6 / 4 gives 1.5 whole notes, so one note and a half
    // remain: "1 1/2 note".
    const tempo = new ITempo(120, 0, TimeSignature.fromCode(code))
    expect(tempo.roundDecimalBeatToString(beats)).toBe(text)
  })

  test('is at least a thirty-second note where zero makes no sense', () => {
    const text = (beats: number) => new ITempo().roundDecimalBeatToString(beats, { allowZero: false })
    // 0.1 beats are 0.025 of a whole note, which fits a dotted sixty-fourth and is therefore
    // raised to 1/32.
    expect([0, 0.01, 0.1, 0.125, 0.25, 4].map(text)).toEqual([
      '1/32 note',
      '1/32 note',
      '1/32 note',
      '1/32 note',
      '1/16 note',
      '1 bar',
    ])
  })
})
