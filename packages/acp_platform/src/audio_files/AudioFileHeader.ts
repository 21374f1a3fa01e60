import type { AudioFileFormat } from '@quavella/acp/storage/AudioFileFormat'
import { discard } from '@quavella/engine/audio/discard'
import { data } from '@quavella/qutils/data'
import { longestOggPage, oggPageStart } from './oggPages.ts'

/** A silent block takes a byte or two. */
const mostFramesPerByte = 8192

/** What a file says about its audio, told by its content and not by its name. */
export class AudioFileHeader extends data<{
  format: AudioFileFormat
  sampleRate: number
  numberOfChannels: number
  frames: number
}>() {
  /** Works wherever there are blobs. Fails when the file holds no audio, or none that can be told. */
  static async read(file: Blob): Promise<AudioFileHeader> {
    const vorbis = await readVorbis(file)
    if (vorbis) return vorbis
    // Hardly anybody has other files, and what reads them is large.
    const { openAudioTrack } = await import('./openAudioTrack.ts')
    const { format, track, close } = await openAudioTrack(file)
    try {
      const { sampleRate, numberOfChannels } = track
      const frames = Math.round((await track.computeDuration()) * sampleRate)
      return new AudioFileHeader({ format, sampleRate, numberOfChannels, frames })
    } finally {
      close()
    }
  }

  /** In seconds. */
  get duration(): number {
    return this.frames / this.sampleRate
  }
}

/**
 * Most files are Ogg Vorbis, and instruments have hundreds of them, so one look at both ends must do. It also
 * tells the true end, which the last block oversteps.
 */
async function readVorbis(file: Blob): Promise<AudioFileHeader | undefined> {
  const ends = [file.slice(0, 44), file.slice(-longestOggPage)]
  const [head, tail] = (await Promise.all(ends.map((end) => end.arrayBuffer()))) as [ArrayBuffer, ArrayBuffer]
  const start = new DataView(head)
  if (head.byteLength < 44 || start.getUint32(0) !== oggPageStart) return undefined
  if (new TextDecoder().decode(new Uint8Array(head, 29, 6)) !== 'vorbis') return undefined
  const end = new DataView(tail)
  const frames = findOggEnd(end)
  discard(end)
  const [numberOfChannels, sampleRate] = [start.getUint8(39), start.getUint32(40, true)]
  const isLikely = frames >= 0 && frames < file.size * mostFramesPerByte
  if (!isLikely || numberOfChannels === 0 || sampleRate === 0) return undefined
  return new AudioFileHeader({ format: 'ogg', sampleRate, numberOfChannels, frames })
}

function findOggEnd(tail: DataView): number {
  for (let at = tail.byteLength - 14; at >= 0; at--) {
    if (tail.getUint32(at) === oggPageStart) return Number(tail.getBigInt64(at + 6, true))
  }
  return Number.NaN
}
