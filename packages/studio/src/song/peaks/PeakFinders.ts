import { PeakData } from './PeakData.ts'
import type { FoundPeaks } from './peakWorker.ts'

interface Job {
  readonly filePath: string
  readonly done: (peaks: PeakData | undefined) => void
}

/** Workers that read files one at a time each. A few, since the song plays meanwhile. */
export class PeakFinders {
  private readonly queue: Job[] = []
  private readonly idle: Worker[] = []
  private free = Math.ceil(navigator.hardwareConcurrency / 4)

  /** None when the file can't be read. */
  find(filePath: string): Promise<PeakData | undefined> {
    return new Promise((done) => {
      this.queue.push({ filePath, done })
      this.startNext()
    })
  }

  private startNext(): void {
    if (this.queue.length === 0 || (this.idle.length === 0 && this.free === 0)) return
    const { filePath, done } = this.queue.shift() as Job
    const worker = this.idle.pop() ?? this.hire()
    worker.onmessage = ({ data: { levels } }: MessageEvent<FoundPeaks>) => {
      this.idle.push(worker)
      done(levels && PeakData.ofLevels(levels))
      this.startNext()
    }
    worker.onerror = () => {
      worker.terminate()
      this.free++
      done(undefined)
      this.startNext()
    }
    worker.postMessage(filePath)
  }

  private hire(): Worker {
    this.free--
    return new Worker(new URL('./peakWorker.ts', import.meta.url), { type: 'module' })
  }
}
