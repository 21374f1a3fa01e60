import { crc32, deflateSync } from 'node:zlib'

const width = 320
const height = 110

/** Left and right of the text, and between its letters. */
const [margin, smallestGap] = [15, 12]

type Point = readonly [x: number, y: number]

/**
 * Letters and digits that nobody takes for one another, not even with a line across them, which makes a C an "e". Each
 * is lines through points of two digits, from 0 to 4 across and 0 to 6 down.
 */
const glyphs: Readonly<Record<string, string>> = {
  A: '062046 1434',
  E: '40000646 0333',
  F: '400006 0333',
  H: '0006 4046 0343',
  J: '1040 3035261605',
  K: '0006 400346',
  L: '000646',
  M: '0600234046',
  N: '06004640',
  P: '06003041423303',
  R: '06003041423303 2346',
  T: '0040 2026',
  U: '000516364540',
  W: '0016233640',
  X: '0046 4006',
  Y: '002340 2326',
  3: '0110304132233344453616 0516',
  9: '423313020110304143453616',
}

export const captchaLetters = Object.keys(glyphs).join('')

const between = (low: number, high: number) => low + Math.random() * (high - low)

function linesOf(letter: string): Point[][] {
  const lines = (glyphs[letter] ?? '').split(' ')
  return lines.map((line) => Array.from(line.matchAll(/(\d)(\d)/g), ([, x, y]) => [Number(x), Number(y)]))
}

/** The same line with points so close that all of it bends with them. */
function fill(line: readonly Point[], spacing: number): Point[] {
  return line.flatMap(([x, y], index) => {
    const [nextX, nextY] = line[index + 1] ?? [x, y]
    const steps = Math.max(1, Math.ceil(Math.hypot(nextX - x, nextY - y) / spacing))
    return Array.from({ length: steps }, (_, step): Point => {
      const part = step / steps
      return [x + (nextX - x) * part, y + (nextY - y) * part]
    })
  })
}

/** Turns, leans and stretches a letter by chance. It stands around the height's middle, from 0 to the right. */
function shape(letter: string): Point[][] {
  const angle = between(-0.35, 0.35)
  // It never leans the way that it is turned: an A would become an N.
  const lean = Math.sign(angle) * between(0, 0.3)
  const size = between(9, 12)
  const top = height / 2 + between(-8, 8)
  const lines = linesOf(letter).map((line) =>
    fill(line, 0.15).map(([column, row]): Point => {
      const x = (column - 2 + lean * (row - 3)) * size
      const y = (row - 3) * size
      return [x * Math.cos(angle) - y * Math.sin(angle), top + x * Math.sin(angle) + y * Math.cos(angle)]
    }),
  )
  const left = Math.min(...lines.flat().map(([x]) => x))
  return lines.map((line) => line.map(([x, y]): Point => [x - left, y]))
}

/** Letters that touch each other read as others. */
export function placeLetters(text: string): Point[][][] {
  const letters = [...text].map(shape)
  const widths = letters.map((lines) => Math.max(...lines.flat().map(([x]) => x)))
  const taken = widths.reduce((sum, letterWidth) => sum + letterWidth, 0)
  const room = width - 2 * margin
  const squeeze = Math.min(1, (room - smallestGap * (text.length - 1)) / taken)
  const gap = (room - taken * squeeze) / (text.length - 1)
  let left = margin
  return letters.map((lines, index) => {
    const start = left
    left += (widths[index] as number) * squeeze + gap
    return lines.map((line) => line.map(([x, y]): Point => [start + x * squeeze, y]))
  })
}

function strokeAcross(): Point[] {
  const anywhere = () => between(15, height - 15)
  const points: Point[] = [
    [5, anywhere()],
    [width / 2, anywhere()],
    [width - 5, anywhere()],
  ]
  return fill(points, 1)
}

/** Darkens the pixels around a point, softly at the rim. */
function dab(pixels: Buffer, [x, y]: Point, radius: number) {
  for (let row = Math.max(0, Math.floor(y - radius)); row <= Math.min(height - 1, y + radius + 1); row++) {
    for (
      let column = Math.max(0, Math.floor(x - radius));
      column <= Math.min(width - 1, x + radius + 1);
      column++
    ) {
      const ink = Math.min(1, Math.max(0, radius + 0.5 - Math.hypot(column - x, row - y)))
      const at = row * width + column
      pixels[at] = Math.min(pixels[at] as number, 255 - ink * 215)
    }
  }
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const ends = Buffer.alloc(8)
  ends.writeUInt32BE(data.length)
  ends.writeUInt32BE(crc32(body), 4)
  return Buffer.concat([ends.subarray(0, 4), body, ends.subarray(4)])
}

/** A PNG file with one byte of grey for each pixel. */
function encodePng(pixels: Buffer): Buffer {
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width)
  header.writeUInt32BE(height, 4)
  header[8] = 8
  const rows = Array.from({ length: height }, (_, row) => [
    Buffer.of(0),
    pixels.subarray(row * width, (row + 1) * width),
  ])
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.concat(rows.flat()))),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

/** A picture of a text that people read more easily than programs. */
export function drawCaptcha(text: string): Buffer {
  const pixels = Buffer.alloc(width * height, 255)
  const [phase, waves, depth] = [between(0, 6), between(0.02, 0.04), between(3, 6)]
  const bend = ([x, y]: Point): Point => [
    x + depth * Math.sin(y * waves + phase),
    y + depth * Math.sin(x * waves + phase),
  ]
  for (const line of placeLetters(text).flat()) for (const point of line) dab(pixels, bend(point), 2.6)
  for (const line of [strokeAcross(), strokeAcross()]) for (const point of line) dab(pixels, bend(point), 1)
  for (let speck = 0; speck < 250; speck++) {
    dab(pixels, [between(0, width), between(0, height)], between(0, 1))
  }
  return encodePng(pixels)
}
