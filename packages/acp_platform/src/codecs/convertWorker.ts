import { encoders } from '../audio_files/encoders.ts'
import { decodeAudio } from './decodeAudio.ts'

const blockFrames = 16384

export interface Conversion {
  readonly file: Blob
  readonly format: keyof typeof encoders
}
export type Converted = { readonly file: Blob } | { readonly error: string }

addEventListener('message', async ({ data }: MessageEvent<Conversion>) => {
  const answer = await convert(data).catch((error) => ({ error: String(error) }))
  postMessage(answer satisfies Converted)
})

async function convert({ file, format }: Conversion): Promise<Converted> {
  return { file: await encoders[format](await decodeAudio(file, blockFrames)) }
}
