import { Sequencer } from '@quavella/qutils/Sequencer'
import { PeakData } from './PeakData.ts'
import type { FoundPeaks } from './peakWorker.ts'

/** What the worker has read stays in memory until it ends. */
const millisecondsOfRest = 300

/** One file at a time, since the song plays meanwhile. */
const looks = new Sequencer()
let worker: Worker | undefined
let dismissal: ReturnType<typeof setTimeout> | undefined

/** Has a worker read the file. None when it can't be read, or when nobody waits for it any more. */
export const findPeaks = (filePath: string, signal?: AbortSignal): Promise<PeakData | undefined> =>
  looks.run(async () => {
    if (signal?.aborted) return undefined
    clearTimeout(dismissal)
    const { levels } = await ask(filePath)
    dismissal = setTimeout(dismissWorker, millisecondsOfRest)
    return levels && PeakData.ofLevels(levels)
  })

function ask(filePath: string): Promise<FoundPeaks> {
  const current = worker ?? new Worker(new URL('./peakWorker.ts', import.meta.url), { type: 'module' })
  worker = current
  return new Promise((answer) => {
    current.onmessage = ({ data }: MessageEvent<FoundPeaks>) => answer(data)
    current.onerror = () => {
      dismissWorker()
      answer({})
    }
    current.postMessage(filePath)
  })
}

function dismissWorker(): void {
  worker?.terminate()
  worker = undefined
}
