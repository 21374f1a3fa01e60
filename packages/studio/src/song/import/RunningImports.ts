import { createUuid } from '@quavella/qutils/uuidfunctions'
import { BehaviorSubject } from 'rxjs'

/** A file on its way into a song. */
export interface RunningImport {
  readonly id: string
  readonly projectId: string
  readonly name: string
  /** Without one, the file gets a track of its own. */
  readonly trackId: string | undefined
  /** In seconds. */
  readonly position: number
  /** In seconds, as soon as it is known. */
  readonly duration?: number
  /** From 0 to 1. */
  readonly progress: number
  readonly cancel: () => void
}

/** What is being imported, for those who show it. */
export class RunningImports {
  readonly stream = new BehaviorSubject<readonly RunningImport[]>([])

  add(place: Omit<RunningImport, 'id' | 'progress'>): string {
    const id = createUuid()
    this.stream.next([...this.stream.value, { ...place, id, progress: 0 }])
    return id
  }

  update(id: string, change: Partial<Pick<RunningImport, 'duration' | 'progress'>>): void {
    this.stream.next(this.stream.value.map((each) => (each.id === id ? { ...each, ...change } : each)))
  }

  remove(id: string): void {
    this.stream.next(this.stream.value.filter((each) => each.id !== id))
  }
}
