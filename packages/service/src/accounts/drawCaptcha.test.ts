/*
 * Lays out 200 texts of five letters, shaped by chance, and checks that neighbours stay more than
 * 10 pixels apart and the last letter as far from the edge at 320.
 */
import { expect, test } from 'vitest'
import { captchaLetters, placeLetters } from './drawCaptcha.ts'

test('no letter touches the next one, however they are turned', () => {
  for (let start = 0; start < 200; start++) {
    const text = Array.from({ length: 5 }, (_, index) =>
      captchaLetters.at((start * 7 + index * 5) % 18),
    ).join('')
    const spans = placeLetters(text).map((lines) => lines.flat().map(([x]) => x))
    for (const [index, span] of spans.entries()) {
      const end = Math.max(...span)
      expect(Math.min(...(spans[index + 1] ?? [320])) - end, text).toBeGreaterThan(10)
    }
  }
})
