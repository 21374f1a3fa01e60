import type { AudioFileFormat } from '@quavella/acp/storage/AudioFileFormat'
import { Sequencer } from '@quavella/qutils/Sequencer'
import type { Conversion, Converted } from './convertWorker.ts'

/** Encoding keeps a processor busy, so one file is enough at a time. */
const conversions = new Sequencer()

/** The same audio as Ogg or WAV, made beside the page. Fails when the file can't be decoded. */
export async function convertAudio(file: Blob, format: AudioFileFormat): Promise<Blob> {
  if (format !== 'ogg' && format !== 'wav') throw new Error(`Nothing here encodes ${format}`)
  return conversions.run(() => convertInWorker({ file, format }))
}

async function convertInWorker(conversion: Conversion): Promise<Blob> {
  const worker = new Worker(new URL('./convertWorker.ts', import.meta.url), { type: 'module' })
  try {
    const answer = await new Promise<Converted>((resolve, reject) => {
      worker.addEventListener('message', ({ data }: MessageEvent<Converted>) => resolve(data))
      worker.addEventListener('error', ({ message }) =>
        reject(new Error(`The converter broke down: ${message}`)),
      )
      worker.postMessage(conversion)
    })
    if ('error' in answer) throw new Error(answer.error)
    return answer.file
  } finally {
    worker.terminate()
  }
}
