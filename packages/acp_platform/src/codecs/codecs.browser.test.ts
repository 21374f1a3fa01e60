/*
 * Runs the codecs in a real browser: sounds with one click in each channel are encoded as WAV,
 * Ogg, MP3, MP4 or Opus and decoded again, and the clicks have to be where they were put. `click`
 * makes the sound, `decode` joins the blocks and compares them with what was announced, and
 * `loudest` finds the clicks again. Further tests begin in the middle of a file, expect a refusal
 * of what is no audio, and read a file that breaks off.
 */
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import {
  ALL_FORMATS,
  AudioBufferSource,
  BlobSource,
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  Input,
  Mp3OutputFormat,
  Mp4OutputFormat,
  OggOutputFormat,
  Output,
} from 'mediabunny'
import { expect, test } from 'vitest'
import { createMp3Encoder } from 'wasm-media-encoders'
import { AudioFileHeader } from '../audio_files/AudioFileHeader.ts'
import { WavWriter } from '../audio_files/WavWriter.ts'
import { convertAudio } from './convertAudio.ts'
import { decodeAudio } from './decodeAudio.ts'

const sampleRate = 48000
/** What an MP3 encoder and its decoder put before the first sample. */
const mp3Padding = 1105

/** A quiet tone with a click in each channel. */
function click(frames: number, at: number): BufferAudioBlob {
  // The click lies 5000 frames later on the right, so swapped channels would show. It is twenty
  // times as loud as the tone and stays the greatest sample even after lossy encoding.
  const channels = [at, at + 5000].map((place) => {
    const samples = Float32Array.from({ length: frames }, (_, index) => 0.05 * Math.sin(index / 20))
    samples[place] = 1
    return samples
  })
  return new BufferAudioBlob(channels, sampleRate)
}

async function decode(file: Blob, blockFrames = 10000): Promise<BufferAudioBlob> {
  const { blocks, sampleRate, numberOfChannels, frames } = await decodeAudio(file, blockFrames)
  const pieces: BufferAudioBlob[] = []
  for await (const block of blocks) pieces.push(new BufferAudioBlob(block, sampleRate))
  // Only the last block may be shorter: 25,000 frames come as 10,000, 10,000 and 5000.
  expect(pieces.slice(0, -1).every(({ frames }) => frames === blockFrames)).toBe(true)
  const audio = BufferAudioBlob.join(pieces)
  expect(audio).toMatchObject({ sampleRate, numberOfChannels, frames })
  return audio
}

const loudest = (audio: BufferAudioBlob): number[] =>
  audio.channels.map((samples) => samples.indexOf(samples.reduce((one, other) => Math.max(one, other))))

async function encodeMp3({ channels }: BufferAudioBlob): Promise<Blob> {
  const encoder = await createMp3Encoder()
  encoder.configure({ channels: 2, sampleRate, vbrQuality: 2 })
  // Each piece is copied at once, since `finalize` may reuse the memory in which the first one
  // lies.
  return new Blob([encoder.encode(channels).slice(), encoder.finalize().slice()])
}

/** The same packets in a file that names their padding. */
async function tag(mp3: Blob, format: Mp3OutputFormat | Mp4OutputFormat): Promise<Blob> {
  const target = new BufferTarget()
  const output = new Output({ format, target })
  const source = new EncodedAudioPacketSource('mp3')
  output.addAudioTrack(source)
  await output.start()
  const track = await new Input({ formats: ALL_FORMATS, source: new BlobSource(mp3) }).getPrimaryAudioTrack()
  if (!track) throw new Error('No track')
  const decoderConfig = await track.getDecoderConfig()
  for await (const packet of new EncodedPacketSink(track).packets()) {
    // The packets move about 23 ms ahead (1105 / 48,000 s), so the padding lies before 0 and a
    // click at 70,000 is expected there, not at 71,105.
    const timestamp = packet.timestamp - mp3Padding / sampleRate
    await source.add(packet.clone({ timestamp }), decoderConfig ? { decoderConfig } : undefined)
  }
  await output.finalize()
  return new Blob([target.buffer as ArrayBuffer])
}

async function encodeOpus({ channels, frames }: BufferAudioBlob): Promise<Blob> {
  const target = new BufferTarget()
  const output = new Output({ format: new OggOutputFormat(), target })
  const source = new AudioBufferSource({ codec: 'opus', bitrate: 128000 })
  output.addAudioTrack(source)
  await output.start()
  const buffer = new AudioBuffer({ length: frames, numberOfChannels: 2, sampleRate })
  for (const [index, samples] of channels.entries()) buffer.copyToChannel(Float32Array.from(samples), index)
  await source.add(buffer)
  await output.finalize()
  return new Blob([target.buffer as ArrayBuffer])
}

test('a WAV file keeps every sample', async () => {
  const audio = click(25000, 12000)
  const file = WavWriter.encode(audio)
  expect(await AudioFileHeader.read(file)).toMatchObject({
    format: 'wav',
    frames: 25000,
    duration: 25000 / 48000,
  })
  expect((await decode(file)).channels).toEqual(audio.channels)
  const ownDecoder = await new OfflineAudioContext(2, 1, sampleRate).decodeAudioData(await file.arrayBuffer())
  expect(ownDecoder.getChannelData(1)).toEqual(audio.channels[1])
})

// The short ones are decoded at once, the long ones in pieces.
test.each([2, 70])('Ogg keeps place and length of %d s', async (seconds) => {
  // The 777 frames leave a last block that isn't full, and padding left at the end would show in
  // the length.
  const audio = click(seconds * sampleRate + 777, 70000)
  const ogg = await convertAudio(WavWriter.encode(audio), 'ogg')
  expect(ogg.type).toBe('audio/ogg')
  expect(ogg.size).toBeLessThan(audio.frames)
  const decoded = await decode(ogg)
  expect([decoded.frames, ...loudest(decoded)]).toEqual([audio.frames, 70000, 75000])
})

test.each([
  ['MP3 that names its padding', 'mp3', 0, async (mp3: Blob) => tag(mp3, new Mp3OutputFormat())],
  ['MP3 that does not', 'mp3', mp3Padding, async (mp3: Blob) => mp3],
  ['MP4', 'mp4', 0, async (mp3: Blob) => tag(mp3, new Mp4OutputFormat())],
  ['Opus', 'ogg', 0, async (_: Blob, audio: BufferAudioBlob) => encodeOpus(audio)],
])('%s keeps the place of every sample', async (_, format, late, encode) => {
  const audio = click(90000, 70000)
  const file = await encode(await encodeMp3(audio), audio)
  expect(await AudioFileHeader.read(file)).toMatchObject({ format, sampleRate, numberOfChannels: 2 })
  expect(loudest(await decode(file))).toEqual([70000 + late, 75000 + late])
  // In the page, MP3 and Opus files this short go to the browser's decodeAudioData. The
  // converter's worker has no OfflineAudioContext, so here the same files are decoded in pieces.
  expect(loudest(await decode(await convertAudio(file, 'wav')))).toEqual([70000 + late, 75000 + late])
})

test.each([
  ['WAV', async (audio: BufferAudioBlob) => WavWriter.encode(audio)],
  ['Ogg', async (audio: BufferAudioBlob) => convertAudio(WavWriter.encode(audio), 'ogg')],
  ['MP3', encodeMp3],
  ['MP4', async (audio: BufferAudioBlob) => tag(await encodeMp3(audio), new Mp4OutputFormat())],
  ['Opus', encodeOpus],
])('%s can be read from anywhere on', async (_, encode) => {
  // 70 s are too long for decoding as a whole, which would give no `blocksFrom`.
  const file = await encode(click(70 * sampleRate, 3_000_000))
  const { blocks } = await decodeAudio(file, 20_000)
  const whole: Float32Array[] = []
  for await (const [left] of blocks) whole.push(left as Float32Array)
  // The block from 2,990,003 to 3,010,002 has the left click at its index 9997, and it doesn't
  // begin where a block of the first reading did.
  const start = 2_990_003
  // The file is opened anew because reading `blocks` to the end can close what `blocksFrom` reads
  // from.
  const other = await decodeAudio(file, 20_000)
  for await (const [left = new Float32Array()] of other.blocksFrom?.(start) ?? []) {
    const expected = await new Blob(whole as BlobPart[])
      .slice(start * 4, start * 4 + left.byteLength)
      .arrayBuffer()
    const mistakes = new Float32Array(expected).map((sample, i) => Math.abs(sample - (left[i] as number)))
    expect(Math.max(...left)).toBeGreaterThan(0.5)
    expect(Math.max(...mistakes)).toBeLessThan(1e-3)
    return
  }
  expect.fail('Nothing was read')
})

test.each([
  ['text', new Blob(['<html>Not found</html>'])],
  ['nothing', new Blob([])],
  ['noise', new Blob([crypto.getRandomValues(new Uint8Array(50000))])],
])('%s is refused', async (_, file) => {
  await expect(decodeAudio(file, 1000)).rejects.toThrow()
  // After the worker has failed, convertAudio also tries the page's own decoder, and passes on the
  // worker's error when that fails too.
  await expect(convertAudio(file, 'ogg')).rejects.toThrow()
})

test('of a file that breaks off, its beginning remains', async () => {
  const file = WavWriter.encode(click(90000, 20000))
  // What stays is 58 bytes of header and 50,000 frames of 8 bytes, four for each channel. Both
  // clicks lie before the cut.
  const decoded = await decode(file.slice(0, 58 + 50000 * 8))
  expect([decoded.frames, ...loudest(decoded)]).toEqual([50000, 20000, 25000])
})
