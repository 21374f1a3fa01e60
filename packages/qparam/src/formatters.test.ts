/*
 * Pins the exact texts of the number formatters in one table: each row gives a formatter, some
 * inputs and the texts expected for them, in the same order. The inputs sit mostly at the edges,
 * such as small negatives that round to "-0" or 9999.6, which still reads in Hz although it rounds
 * to 10000.
 */
import { expect, test } from 'vitest'
import * as formatters from './formatters.ts'

/**
 * These three are not formatters themselves but return one for the given bounds: between 10 and
 * 20, the value 15 reads 0.50.
 */
const { getNormalizedFormatter, getDenormalizedFormatter, formatterFromMinMax } = formatters

test.each([
  [formatters.formatter0, [2.5, -2.5, -0.4, 0], ['3', '-3', '-0', '0']],
  [formatters.formatter1, [-0.04, 1.25], ['-0.0', '1.3']],
  [formatters.formatter03, [9.5, -10.2, 12], ['9.500', '-10', '12']],
  [formatters.formatterPercent0, [0.125, 1], ['13 %', '100 %']],
  [formatters.formatterPercent1, [0.1234], ['12.3 %']],
  [formatters.formatterVolDb, [3, 0, -6], ['+3.0 dB', '0.0 dB', '-6.0 dB']],
  [formatters.formatterDb, [3], ['3.0 dB']],
  [formatters.formatterLinearGainToDb, [1, 10, 0], ['0.0 dB', '20.0 dB', '-1000.0 dB']],
  [formatters.formatterPan, [0, 1, 0.5, 0.25, 0.501, 0.499], ['100 L', '100 R', '0', '50 L', '0 R', '0 L']],
  [formatters.formatterBool, [1, 0.5, 0], ['on', 'off', 'off']],
  [
    formatters.formatterHz,
    [9.5, 12, 440, 9999.6, 12000],
    ['9.50 Hz', '12.0 Hz', '440 Hz', '10000 Hz', '12.0 kHz'],
  ],
  [formatters.formatterHzWithTolerance, [22, 22.1, 18181.8, 18181.82], ['OFF', '22.1 Hz', '18.2 kHz', 'OFF']],
  [formatters.formatterMs, [0.25, 0.01, 0.005], ['250 ms', '10 ms', '5.0 ms']],
  [formatters.formatterRatio, [4, 20], ['4.0 : 1', '20 : 1']],
  [formatters.formatterPosition, [90], ['90°']],
  [formatters.formatter1Semitones, [-1], ['-1.0 st']],
  [getNormalizedFormatter(-20), [-20, -7, 6], ['0 %', '50 %', '100 %']],
  [getDenormalizedFormatter(formatters.formatterHz0, 20, 120), [0, 0.5], ['20 Hz', '70 Hz']],
  [formatterFromMinMax(10, 20), [15], ['0.50']],
])('formatter %#: %o', (formatter, values, texts) => {
  // `map` also passes the index and the array, so a formatter with a second parameter would
  // receive the index there.
  expect(values.map(formatter)).toEqual(texts)
})
