/*
 * Writes a WAV file of 20 seconds, mono with 16 bits, and names it in the arguments that make
 * Chromium use it as its microphone. The file is written anew whenever the arguments are asked
 * for.
 */
import { writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const sampleRate = 48000
const seconds = 20
const clickFrames = 24

/** How Chromium is started with a microphone that it may use, and that hears a click every half second. */
export const microphoneArguments = (): string[] => [
  '--use-fake-ui-for-media-stream',
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-audio-capture=${writeFakeMicrophone()}`,
]

function writeFakeMicrophone(): string {
  const samples = new Int16Array(seconds * sampleRate)
  // Clicks start at samples 24000, 48000 and so on to 936000, which makes 39, each 24 samples or
  // half a millisecond long.
  for (let start = sampleRate / 2; start < samples.length; start += sampleRate / 2) {
    samples.fill(20000, start, start + clickFrames)
  }
  const header = Buffer.alloc(44)
  header.write('RIFF')
  header.writeUInt32LE(36 + samples.byteLength, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(sampleRate, 24)
  header.writeUInt32LE(sampleRate * 2, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(samples.byteLength, 40)
  const path = join(tmpdir(), 'quavella-microphone.wav')
  writeFileSync(path, Buffer.concat([header, Buffer.from(samples.buffer)]))
  return path
}
