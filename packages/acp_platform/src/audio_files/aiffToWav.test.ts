/*
 * Builds small AIFF files byte by byte, converts them and reads the samples back from the WAV
 * file.
 */
import { expect, test } from 'vitest'
import { aiffToWav } from './aiffToWav.ts'

const ascii = (text: string) => Array.from(text, (letter) => letter.charCodeAt(0))
const big = (value: number, bytes: number) =>
  Array.from({ length: bytes }, (_, index) => Math.floor(value / 256 ** (bytes - 1 - index)) % 256)
/**
 * The filling byte after odd content isn't counted in the size. The 'NAME' chunk of 3 bytes below
 * makes the reader step over one.
 */
const chunk = (name: string, content: readonly number[]) => [
  ...ascii(name),
  ...big(content.length, 4),
  ...content,
  ...(content.length % 2 ? [0] : []),
]
/** 44100, as a number of 80 bits. */
const rate = [0x40, 0x0e, 0xac, 0x44, 0, 0, 0, 0, 0, 0]

/**
 * Two channels with two frames. An empty kind gives the older form, whose 'COMM' ends after 18
 * bytes.
 */
const aiffOf = (bits: number, kind: string, samples: readonly number[]) =>
  new Blob([
    Uint8Array.from([
      ...ascii('FORM'),
      ...big(0, 4),
      ...ascii(kind ? 'AIFC' : 'AIFF'),
      ...chunk('NAME', ascii('odd')),
      ...chunk('COMM', [...big(2, 2), ...big(2, 4), ...big(bits, 2), ...rate, ...ascii(kind)]),
      ...chunk('SSND', [...big(0, 8), ...samples]),
    ]),
  ])

test.each([
  ['16 bits', 16, '', [0x40, 0, 0xc0, 0, 0x20, 0, 0, 0]],
  ['24 bits', 24, 'NONE', [0x40, 0, 0, 0xc0, 0, 0, 0x20, 0, 0, 0, 0, 0]],
  ['the other end first', 16, 'sowt', [0, 0x40, 0, 0xc0, 0, 0x20, 0, 0]],
])('reads samples of %s', async (_, bits, kind, samples) => {
  const wav = new DataView(await (await aiffToWav(aiffOf(bits, kind, samples))).arrayBuffer())
  expect(wav.getUint32(24, true)).toBe(44100)
  // Samples begin after the 58 bytes of the header. 0x4000 is 16384, and divided by 32768 gives
  // 0.5.
  expect([0, 4, 8, 12].map((at) => wav.getFloat32(58 + at, true))).toEqual([0.5, -0.5, 0.25, 0])
})

// They fail at different points: no chunks found, no reader for the kind, and blocks of zero
// bytes.
test.each([
  ['another file', new Blob([Uint8Array.from(ascii('RIFF....WAVE'))])],
  ['compressed samples', aiffOf(16, 'ima4', [0, 0, 0, 0])],
  ['samples of no size', aiffOf(0, '', [0, 0, 0, 0])],
])('refuses %s', async (_, file) => {
  await expect(aiffToWav(file)).rejects.toThrow()
})
