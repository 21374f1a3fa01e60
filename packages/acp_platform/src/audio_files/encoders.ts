import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import { createMp3Encoder, createOggEncoder } from 'wasm-media-encoders'
import { WavWriter } from './WavWriter.ts'

/** From 0 to 10. This one is hard to tell from the original. */
const ogg = { vbrQuality: 6 }
/** In kbit/s, and constant: players conclude from it how long a file lasts. */
const mp3: { readonly bitrate: 192 | 256 } = { bitrate: 256 }

/** Encodes one or two channels. */
const encodeBy =
  <Quality extends object>(
    createEncoder: typeof createOggEncoder | typeof createMp3Encoder,
    usual: Quality,
  ) =>
  async ({ sampleRate, numberOfChannels, blocks }: DecodedAudio, quality = usual): Promise<Blob> => {
    const encoder = await createEncoder()
    if (numberOfChannels !== 1 && numberOfChannels !== 2) {
      throw new RangeError(`No ${numberOfChannels} channels fit into ${encoder.mimeType}`)
    }
    encoder.configure({ channels: numberOfChannels, sampleRate, ...quality })
    const pieces: Uint8Array<ArrayBuffer>[] = []
    // The encoder reuses its memory.
    for await (const block of blocks) pieces.push(new Uint8Array(encoder.encode(block)))
    pieces.push(new Uint8Array(encoder.finalize()))
    return new Blob(pieces, { type: encoder.mimeType })
  }

/** The formats that audio can be converted to. */
export const encoders = {
  ogg: encodeBy(createOggEncoder, ogg),
  mp3: encodeBy(createMp3Encoder, mp3),
  wav: WavWriter.encodeBlocks,
}
