import { Sequencer } from '@quavella/qutils/Sequencer'
import { PeakData } from './PeakData.ts'
import type { FoundPeaks } from './peakWorker.ts'

/** What the worker has read stays in memory until it ends. */
const millisecondsOfRest = 300

/** Has a worker read one file at a time, since the song plays meanwhile. */
export class PeakFinder {
  private readonly looks = new Sequencer()
  private worker: Worker | undefined
  private dismissal: ReturnType<typeof setTimeout> | undefined

  /** None when the file can't be read. */
  find(filePath: string): Promise<PeakData | undefined> {
    return this.looks.run(async () => {
      clearTimeout(this.dismissal)
      const { levels } = await this.ask(filePath)
      this.dismissal = setTimeout(() => this.dismiss(), millisecondsOfRest)
      return levels && PeakData.ofLevels(levels)
    })
  }

  private ask(filePath: string): Promise<FoundPeaks> {
    this.worker ??= new Worker(new URL('./peakWorker.ts', import.meta.url), { type: 'module' })
    const { worker } = this
    return new Promise((answer) => {
      worker.onmessage = ({ data }: MessageEvent<FoundPeaks>) => answer(data)
      worker.onerror = () => {
        this.dismiss()
        answer({})
      }
      worker.postMessage(filePath)
    })
  }

  private dismiss(): void {
    this.worker?.terminate()
    this.worker = undefined
  }
}
