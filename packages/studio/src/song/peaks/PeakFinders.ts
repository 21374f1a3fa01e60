import { PeakData } from './PeakData.ts'
import type { FoundPeaks } from './peakWorker.ts'

interface Job {
  readonly filePath: string
  readonly done: (peaks: PeakData | undefined) => void
}

/** What workers have read stays in memory until they end. */
const millisecondsOfRest = 3000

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
      setTimeout(() => this.dismiss(worker), millisecondsOfRest)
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

  private dismiss(worker: Worker): void {
    const place = this.idle.indexOf(worker)
    if (place < 0) return
    this.idle.splice(place, 1)
    worker.terminate()
    this.free++
  }

  private hire(): Worker {
    this.free--
    return new Worker(new URL('./peakWorker.ts', import.meta.url), { type: 'module' })
  }
}
