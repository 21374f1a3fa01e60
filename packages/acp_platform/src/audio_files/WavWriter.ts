/*
 * Collects blocks of samples, interleaves each into a blob, and puts the header before them at the
 * end, when the number of frames is known. Both static methods do this in one go, for sound held
 * in memory or arriving in blocks.
 */
import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'

const sampleBytes = 4
const float = 3

/** Makes a WAV file of 32-bit float samples, which keeps them as they are. */
export class WavWriter {
  private readonly numberOfChannels: number
  private readonly sampleRate: number
  private readonly pieces: Blob[] = []
  private frames = 0

  constructor(numberOfChannels: number, sampleRate: number) {
    this.numberOfChannels = numberOfChannels
    this.sampleRate = sampleRate
  }

  static encode({ channels, sampleRate }: BufferAudioBlob): Blob {
    const writer = new WavWriter(channels.length, sampleRate)
    writer.add(channels)
    return writer.finish()
  }

  static async encodeBlocks({ sampleRate, numberOfChannels, blocks }: DecodedAudio): Promise<Blob> {
    const writer = new WavWriter(numberOfChannels, sampleRate)
    // One block after the other, since their order is that of the sound.
    for await (const block of blocks) writer.add(block)
    return writer.finish()
  }

  /** Appends one array for each channel, all of the same length. */
  add(channels: readonly Float32Array[]): void {
    // The first channel counts for all, so a shorter or longer one would make the header wrong.
    this.frames += channels[0]?.length ?? 0
    this.pieces.push(new Blob([interleave(channels)]))
  }

  finish(): Blob {
    return new Blob([this.writeHeader(), ...this.pieces], { type: 'audio/wav' })
  }

  private writeHeader(): Uint8Array<ArrayBuffer> {
    const { frames, numberOfChannels, sampleRate } = this
    const frameBytes = numberOfChannels * sampleBytes
    // The header takes 58 bytes, and the RIFF size leaves out the first 8 of them, hence 50 plus
    // the samples. Two channels make frames of 8 bytes, so 100 frames give 850.
    return Uint8Array.from([
      ...startChunk('RIFF', 50 + frames * frameBytes),
      ...asciiBytes('WAVE'),
      ...startChunk('fmt ', 18),
      ...littleEndian(float, 2),
      ...littleEndian(numberOfChannels, 2),
      ...littleEndian(sampleRate, 4),
      ...littleEndian(sampleRate * frameBytes, 4),
      ...littleEndian(frameBytes, 2),
      ...littleEndian(sampleBytes * 8, 2),
      ...littleEndian(0, 2),
      ...startChunk('fact', 4),
      ...littleEndian(frames, 4),
      ...startChunk('data', frames * frameBytes),
    ])
  }
}

/**
 * Channels [a, b] and [c, d] become a, c, b, d.
 */
function interleave(channels: readonly Float32Array[]): Uint8Array<ArrayBuffer> {
  const step = channels.length
  const interleaved = new Float32Array(step * (channels[0]?.length ?? 0))
  for (const [index, samples] of channels.entries()) {
    for (let frame = 0; frame < samples.length; frame++) {
      interleaved[frame * step + index] = samples[frame] as number
    }
  }
  return new Uint8Array(interleaved.buffer)
}

/**
 * The size counts the content without these 8 bytes.
 */
const startChunk = (name: string, bytes: number): number[] => [...asciiBytes(name), ...littleEndian(bytes, 4)]

const asciiBytes = (text: string): number[] => Array.from(text, (letter) => letter.charCodeAt(0))

/**
 * Lowest byte first: 44100 in 4 bytes gives 68, 172, 0, 0. Division keeps sizes from 2 ** 31
 * upwards positive, which bit shifts would not.
 */
const littleEndian = (value: number, bytes: number): number[] =>
  Array.from({ length: bytes }, (_, index) => Math.floor(value / 256 ** index) % 256)
