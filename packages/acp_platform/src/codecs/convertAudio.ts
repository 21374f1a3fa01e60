import type { AudioFileFormat } from '@quavella/acp/storage/AudioFileFormat'
import { Sequencer } from '@quavella/qutils/Sequencer'
import { AudioFileHeader } from '../audio_files/AudioFileHeader.ts'
import { WavWriter } from '../audio_files/WavWriter.ts'
import type { Conversion, Converted } from './convertWorker.ts'
import { decodeWhole } from './decodeAudio.ts'

interface Options {
  /** Ends the work, which then fails. */
  readonly signal?: AbortSignal
  /** Hears from time to time how much is done, from 0 to 1. */
  readonly onProgress?: (progress: number) => void
}

/** Encoding keeps a processor busy, so one file is enough at a time. */
const conversions = new Sequencer()

/** In bytes, the file and its samples. A phone ends a page that takes much more. */
const mostInPage = 2 ** 29
const blockFrames = 2 ** 16
/** Where the file doesn't say its own. */
const usualRate = 48000

/** The same audio as Ogg or WAV. Fails when the file can't be decoded. */
export async function convertAudio(
  file: Blob,
  format: AudioFileFormat,
  options: Options = {},
): Promise<Blob> {
  if (format !== 'ogg' && format !== 'wav') throw new Error(`Nothing here encodes ${format}`)
  return conversions.run(async () => {
    try {
      return await convertInWorker({ file, format }, options)
    } catch (error) {
      options.signal?.throwIfAborted()
      const wav = await decodeInPage(file).catch(() => Promise.reject(error))
      return format === 'wav' ? wav : convertInWorker({ file: wav, format }, options)
    }
  })
}

/** Knows formats that workers don't in some browsers, but needs the whole file in memory, and all its samples. */
async function decodeInPage(file: Blob): Promise<Blob> {
  const header = await AudioFileHeader.read(file).catch(() => undefined)
  const { sampleRate = usualRate, numberOfChannels = 0, frames = 0 } = header ?? {}
  if (file.size + numberOfChannels * frames * Float32Array.BYTES_PER_ELEMENT > mostInPage)
    throw new RangeError('The file is too long to be decoded at once')
  return WavWriter.encodeBlocks(await decodeWhole(file, sampleRate, blockFrames))
}

async function convertInWorker(conversion: Conversion, { signal, onProgress }: Options): Promise<Blob> {
  signal?.throwIfAborted()
  const worker = new Worker(new URL('./convertWorker.ts', import.meta.url), { type: 'module' })
  const { promise, resolve, reject } = Promise.withResolvers<Blob>()
  worker.addEventListener('message', ({ data }: MessageEvent<Converted>) => {
    if ('progress' in data) onProgress?.(data.progress)
    else if ('error' in data) reject(new Error(data.error))
    else resolve(data.file)
  })
  worker.addEventListener('error', ({ message }) => reject(new Error(`The converter broke down: ${message}`)))
  const stop = () => reject(signal?.reason)
  signal?.addEventListener('abort', stop)
  worker.postMessage(conversion)
  try {
    return await promise
  } finally {
    signal?.removeEventListener('abort', stop)
    worker.terminate()
  }
}
