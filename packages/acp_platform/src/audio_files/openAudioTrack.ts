import type { AudioFileFormat } from '@quavella/acp/storage/AudioFileFormat'
import {
  ADTS,
  BlobSource,
  FLAC,
  Input,
  type InputAudioTrack,
  type InputFormat,
  MATROSKA,
  MP3,
  MP4,
  OGG,
  QTFF,
  WAVE,
  WEBM,
} from 'mediabunny'

const formats = new Map<InputFormat, AudioFileFormat>([
  [OGG, 'ogg'],
  [WAVE, 'wav'],
  [MP3, 'mp3'],
  [FLAC, 'flac'],
  [MP4, 'mp4'],
  [QTFF, 'mp4'],
  [ADTS, 'aac'],
  [WEBM, 'unknown'],
  [MATROSKA, 'unknown'],
])

/** Many files may be open at a time. */
const blobReading = { maxCacheSize: 2 ** 19, useStreamReader: false }

interface OpenTrack {
  readonly format: AudioFileFormat
  readonly track: InputAudioTrack
  close(): void
}

/** The audio in a file, whose format shows in its content. Fails when there is none. */
export async function openAudioTrack(file: Blob): Promise<OpenTrack> {
  const input = new Input({ formats: [...formats.keys()], source: new BlobSource(file, blobReading) })
  try {
    const format = formats.get(await input.getFormat()) ?? 'unknown'
    const track = await input.getPrimaryAudioTrack()
    if (!track) throw new Error('The file has no audio')
    return { format, track, close: () => input.dispose() }
  } catch (error) {
    input.dispose()
    throw error
  }
}
