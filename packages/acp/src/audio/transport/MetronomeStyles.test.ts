/*
 * Checks where the clicks of style 0 fall in one bar and how they are stressed. Beats are quarter
 * notes, so eighths lie 0.5 apart.
 */
import { TimeSignature, TS_4_4, TS_6_8 } from '@quavella/qtime/TimeSignature'
import { expect, test } from 'vitest'
import { MetronomeStyles } from './MetronomeStyles.ts'

const signature = (code: string) => TimeSignature.fromCode(code) as TimeSignature
/**
 * Pitch and velocity, joined as the test joins them.
 */
const [down, weak, accent] = ['G4 1', 'C3 0.6', 'C4 0.8']

// Of these bars only 6/8 has a second stress, on its fourth eighth at 1.5.
test.each([
  [TS_4_4, [0, 1, 2, 3], [down, weak, weak, weak]],
  [signature('3/8'), [0, 0.5, 1], [down, weak, weak]],
  [signature('5/8'), [0, 0.5, 1, 1.5, 2], [down, weak, weak, weak, weak]],
  [TS_6_8, [0, 0.5, 1, 1.5, 2, 2.5], [down, weak, weak, accent, weak, weak]],
])('a bar of $code clicks', (timeSignature, beats, clicks) => {
  const notes = MetronomeStyles.generateStyle(0, timeSignature)
  expect(notes.map(({ beat }) => beat)).toEqual(beats)
  expect(notes.map(({ pitch, velocity }) => `${pitch} ${velocity}`)).toEqual(clicks)
})
