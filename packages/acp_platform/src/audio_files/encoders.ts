import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import { createOggEncoder } from 'wasm-media-encoders'
import { WavWriter } from './WavWriter.ts'

/** From 0 to 10. This one is hard to tell from the original. */
const oggQuality = 6

/** The formats that audio can be converted to. */
export const encoders = { ogg: encodeOgg, wav: encodeWav }

/** As Ogg Vorbis, with one or two channels. */
async function encodeOgg({ sampleRate, numberOfChannels, blocks }: DecodedAudio): Promise<Blob> {
  if (numberOfChannels !== 1 && numberOfChannels !== 2) {
    throw new RangeError(`Ogg takes no ${numberOfChannels} channels`)
  }
  const encoder = await createOggEncoder()
  encoder.configure({ channels: numberOfChannels, sampleRate, vbrQuality: oggQuality })
  const pieces: Uint8Array<ArrayBuffer>[] = []
  // The encoder reuses its memory.
  for await (const block of blocks) pieces.push(new Uint8Array(encoder.encode(block)))
  pieces.push(new Uint8Array(encoder.finalize()))
  return new Blob(pieces, { type: 'audio/ogg' })
}

async function encodeWav({ sampleRate, numberOfChannels, blocks }: DecodedAudio): Promise<Blob> {
  const writer = new WavWriter(numberOfChannels, sampleRate)
  for await (const block of blocks) writer.add(block)
  return writer.finish()
}
