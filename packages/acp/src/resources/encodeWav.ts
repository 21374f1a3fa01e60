/*
 * Builds a WAV file in memory: a header as a list of bytes, followed by the samples with their
 * channels interleaved. The sizes in the header are worked out from `frames` and
 * `numberOfChannels` alone, so they have to agree with what `interleave` writes.
 */
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'

const sampleBytes = 4
const float = 3

/** A WAV file of 32-bit float samples, which keeps them as they are. */
export function encodeWav(audio: BufferAudioBlob): Blob {
  const { frames, numberOfChannels, sampleRate } = audio
  const frameBytes = numberOfChannels * sampleBytes
  const dataBytes = frames * frameBytes
  // The 50 counts what follows the RIFF size besides the samples: 4 for WAVE, 26 for the format
  // chunk, 12 for the fact chunk and 8 for the data chunk's head. 100 stereo frames take 800
  // bytes, which gives 850.
  const header = [
    ...chunk('RIFF', 50 + dataBytes),
    ...asciiBytes('WAVE'),
    ...chunk('fmt ', 18),
    ...littleEndian(float, 2),
    ...littleEndian(numberOfChannels, 2),
    ...littleEndian(sampleRate, 4),
    ...littleEndian(sampleRate * frameBytes, 4),
    ...littleEndian(frameBytes, 2),
    ...littleEndian(sampleBytes * 8, 2),
    ...littleEndian(0, 2),
    ...chunk('fact', 4),
    ...littleEndian(frames, 4),
    ...chunk('data', dataBytes),
  ]
  return new Blob([Uint8Array.from(header), interleave(audio)], { type: 'audio/wav' })
}

function interleave({ channels, frames, numberOfChannels }: BufferAudioBlob): Uint8Array<ArrayBuffer> {
  const interleaved = new Float32Array(frames * numberOfChannels)
  for (const [index, samples] of channels.entries()) {
    for (let frame = 0; frame < frames; frame++) {
      // In stereo, frame 2 of channel 1 lands at 2 * 2 + 1 = 5.
      interleaved[frame * numberOfChannels + index] = samples[frame] as number
    }
  }
  return new Uint8Array(interleaved.buffer)
}

const chunk = (name: string, bytes: number): number[] => [...asciiBytes(name), ...littleEndian(bytes, 4)]

const asciiBytes = (text: string): number[] => Array.from(text, (letter) => letter.charCodeAt(0))

/**
 * Lowest byte first: 850 in 4 bytes gives 82, 3, 0, 0. Division also works for sizes beyond the
 * signed 32-bit range, where shifting would not.
 */
const littleEndian = (value: number, bytes: number): number[] =>
  Array.from({ length: bytes }, (_, index) => Math.floor(value / 256 ** index) % 256)
