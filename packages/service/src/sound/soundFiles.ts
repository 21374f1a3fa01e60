import { openAsBlob } from 'node:fs'
import { open, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { encoders } from '@quavella/acp_platform/audio_files/encoders'
import { decodeAudio } from '@quavella/acp_platform/codecs/decodeAudio'
import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { checkSpace } from '../storage/checkSpace.ts'

const wholeBlocks = 2 ** 16

export const openSound = async (path: string, blockFrames = wholeBlocks): Promise<DecodedAudio> =>
  decodeAudio(await openAsBlob(path), blockFrames)

export const readSound = async (path: string): Promise<BufferAudioBlob> => collect(await openSound(path))

/** Samples of a sound that is in memory as a whole: three minutes in stereo, at twice the usual rate. */
const mostSamples = 180 * 2 * 96_000

/** How long it is may be a lie: a small file can claim to fill any memory. */
export const fitsMemory = ({ frames, numberOfChannels }: DecodedAudio): boolean =>
  frames * numberOfChannels <= mostSamples

/** The whole sound in memory. */
export async function collect(source: DecodedAudio): Promise<BufferAudioBlob> {
  if (!fitsMemory(source)) throw new Error('The sound is too long.')
  const sound = BufferAudioBlob.create(source.frames, source.numberOfChannels, source.sampleRate)
  let start = 0
  for await (const block of source.blocks) {
    for (const [channel, samples] of block.entries()) sound.channels[channel]?.set(samples, start)
    start += block[0]?.length ?? 0
  }
  return sound
}

export const toMono = ({ channels, frames }: BufferAudioBlob): Float32Array =>
  Float32Array.from({ length: frames }, (_, frame) =>
    channels.reduce((sum, samples) => sum + (samples[frame] as number), 0),
  )

export const toBlocks = ({
  channels,
  frames,
  sampleRate,
  numberOfChannels,
}: BufferAudioBlob): DecodedAudio => ({
  frames,
  sampleRate,
  numberOfChannels,
  blocks: (async function* () {
    for (let start = 0; start < frames; start += wholeBlocks)
      yield channels.map((samples) => samples.slice(start, start + wholeBlocks))
  })(),
})

/** Writes an Ogg file, which is there as a whole or not at all. */
export async function writeSound(path: string, sound: BufferAudioBlob | DecodedAudio): Promise<void> {
  const file = await encoders.ogg(sound instanceof BufferAudioBlob ? toBlocks(sound) : sound)
  checkSpace(dirname(path), file.size)
  const draft = `${path}.part`
  try {
    const handle = await open(draft, 'w', 0o600)
    await handle
      .writeFile(file.stream())
      .then(() => handle.sync())
      .finally(() => handle.close())
    await rename(draft, path)
  } catch (error) {
    await rm(draft, { force: true })
    throw error
  }
}
