import { Log } from '@quavella/qlogger/Log'
import { type Observable, Subject } from 'rxjs'

/** One step of a longer operation, from 0 to 100. */
class ProgressPart {
  private readonly name: string | undefined
  private readonly notify: () => void
  private percent = 0

  constructor(notify: () => void, name?: string) {
    this.notify = notify
    this.name = name
  }

  get progress(): number {
    return this.percent
  }

  set progress(percent: number) {
    this.percent = percent
    this.notify()
  }

  /** Fits the progress callback of a request. */
  readonly progressRatio = (ratio: number): void => {
    this.progress = ratio * 100
  }

  finish(): void {
    if (this.name) Log.debug(`${this.name} finish`)
    this.progress = 100
  }
}

/** Adds up the progress of steps that weigh the same into one ratio from 0 to 1. */
export class CompositeProgress {
  private readonly parts: ProgressPart[] = []
  private readonly ratios = new Subject<number>()
  private published: number | undefined

  get onProgress(): Observable<number> {
    return this.ratios
  }

  get ratio(): number {
    const sum = this.parts.reduce((sum, { progress }) => sum + progress, 0)
    return this.parts.length > 0 ? sum / (this.parts.length * 100) : 0
  }

  add(name?: string): ProgressPart {
    const part = new ProgressPart(() => this.notify(), name)
    this.parts.push(part)
    if (name) Log.debug(`adding ${name} 0 (100.0)`)
    return part
  }

  /** A step with steps of its own; it counts as one here. */
  addComposite(): CompositeProgress {
    const composite = new CompositeProgress()
    composite.ratios.subscribe(this.add().progressRatio)
    return composite
  }

  /** Every step counts as done from here on, and nothing more is published. */
  finish(): void {
    for (const part of this.parts) part.finish()
    this.ratios.complete()
  }

  private notify(): void {
    const { ratio } = this
    if (ratio === this.published) return
    this.published = ratio
    this.ratios.next(ratio)
  }
}
