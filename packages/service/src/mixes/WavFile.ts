/*
 * Streams stereo sound to disk as 24-bit WAV. The constructor reserves room for the header, add
 * appends blocks and counts their frames, and finish goes back to fill in the sizes that are known
 * only then. Until finish has run, the file begins with zeros and is no valid WAV; close releases
 * the descriptor and writes nothing.
 */
import { closeSync, fsyncSync, openSync, writeSync } from 'node:fs'
import { dirname } from 'node:path'
import { checkSpace } from '../storage/checkSpace.ts'

const headerBytes = 44
const sampleBytes = 3
const numberOfChannels = 2
const frameBytes = numberOfChannels * sampleBytes
/**
 * Scales both ways alike: 1 becomes 8388607 and -1 becomes -8388607.
 */
const full = 2 ** 23 - 1
/** The format counts its bytes with 32 bits. */
export const mostFrames = Math.floor((2 ** 32 - headerBytes) / frameBytes)

/** A WAV file of two channels and 24 bits, which every player reads. It is written as the sound is made. */
export class WavFile {
  readonly #folder: string
  readonly #file: number
  readonly #sampleRate: number
  frames = 0

  constructor(path: string, sampleRate: number) {
    this.#folder = dirname(path)
    this.#file = openSync(path, 'w', 0o600)
    this.#sampleRate = sampleRate
    writeSync(this.#file, new Uint8Array(headerBytes))
  }

  add([left, right]: readonly [Float32Array, Float32Array]) {
    // Memory that isn't cleared will do, since the loop fills all six bytes of each frame: three
    // for the left, then three for the right.
    const bytes = Buffer.allocUnsafe(left.length * frameBytes)
    for (let frame = 0, at = 0; frame < left.length; frame++, at += frameBytes) {
      bytes.writeIntLE(toInteger(left[frame] as number), at, sampleBytes)
      bytes.writeIntLE(toInteger(right[frame] as number), at + sampleBytes, sampleBytes)
    }
    // Others fill the disk meanwhile.
    checkSpace(this.#folder, bytes.length)
    writeSync(this.#file, bytes)
    this.frames += left.length
  }

  finish() {
    const dataBytes = this.frames * frameBytes
    const header = Buffer.alloc(headerBytes)
    header.write('RIFF', 0, 'latin1')
    // RIFF leaves its first eight bytes out of the size: a single frame gives 44 - 8 + 6 = 42.
    header.writeUInt32LE(headerBytes - 8 + dataBytes, 4)
    header.write('WAVEfmt ', 8, 'latin1')
    header.writeUInt32LE(16, 16)
    header.writeUInt16LE(1, 20)
    header.writeUInt16LE(numberOfChannels, 22)
    header.writeUInt32LE(this.#sampleRate, 24)
    header.writeUInt32LE(this.#sampleRate * frameBytes, 28)
    header.writeUInt16LE(frameBytes, 32)
    header.writeUInt16LE(sampleBytes * 8, 34)
    header.write('data', 36, 'latin1')
    header.writeUInt32LE(dataBytes, 40)
    // The explicit position 0 overwrites the reserved zeros; without it the header would land
    // after the sound.
    writeSync(this.#file, header, 0, headerBytes, 0)
    fsyncSync(this.#file)
  }

  close() {
    closeSync(this.#file)
  }
}

/**
 * Clamping comes first, since writeIntLE throws on a number beyond 24 bits: 1.5 is cut to 8388607.
 */
const toInteger = (sample: number) => Math.round(Math.max(-1, Math.min(1, sample)) * full)
