import type { AudioFileFormat } from '@quavella/acp/storage/AudioFileFormat'
import { Sequencer } from '@quavella/qutils/Sequencer'
import type { Conversion, Converted } from './convertWorker.ts'

interface Options {
  /** Ends the work, which then fails. */
  readonly signal?: AbortSignal
  /** Hears from time to time how much is done, from 0 to 1. */
  readonly onProgress?: (progress: number) => void
}

/** Encoding keeps a processor busy, so one file is enough at a time. */
const conversions = new Sequencer()

/** The same audio as Ogg or WAV, made beside the page. Fails when the file can't be decoded. */
export async function convertAudio(
  file: Blob,
  format: AudioFileFormat,
  options: Options = {},
): Promise<Blob> {
  if (format !== 'ogg' && format !== 'wav') throw new Error(`Nothing here encodes ${format}`)
  return conversions.run(() => convertInWorker({ file, format }, options))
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
