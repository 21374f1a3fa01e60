export interface Alarm {
  /** Begins to wait anew. */
  restart(): void
  cancel(): void
}

/**
 * Calls back after some time, unless that is called off. Made for what is nearly always called off, and begins all the
 * time: the alarms share one timer, which nobody has to stop.
 */
export class Alarms {
  private readonly waiting = new Set<Bell>()
  private timer: ReturnType<typeof setTimeout> | undefined
  private wakesAt = Number.POSITIVE_INFINITY

  set(milliseconds: number, ring: () => void): Alarm {
    return new Bell(milliseconds, ring, this)
  }

  add(bell: Bell): void {
    this.waiting.add(bell)
    if (bell.ringsAt < this.wakesAt) this.wakeAt(bell.ringsAt)
  }

  remove(bell: Bell): void {
    this.waiting.delete(bell)
  }

  private wakeAt(time: number): void {
    clearTimeout(this.timer)
    this.wakesAt = time
    const timer: unknown = setTimeout(() => this.ringDue(), time - performance.now())
    this.timer = timer as ReturnType<typeof setTimeout>
    // Outside of browsers it would keep a program from its end.
    ;(timer as { unref?(): void }).unref?.()
  }

  private ringDue(): void {
    const now = performance.now()
    const due = [...this.waiting].filter(({ ringsAt }) => ringsAt <= now)
    for (const bell of due) this.waiting.delete(bell)
    const next = Math.min(...Array.from(this.waiting, ({ ringsAt }) => ringsAt))
    this.wakesAt = Number.POSITIVE_INFINITY
    if (next < this.wakesAt) this.wakeAt(next)
    for (const { ring } of due) ring()
  }
}

class Bell implements Alarm {
  readonly ring: () => void
  ringsAt = 0
  private readonly milliseconds: number
  private readonly alarms: Alarms

  constructor(milliseconds: number, ring: () => void, alarms: Alarms) {
    this.milliseconds = milliseconds
    this.ring = ring
    this.alarms = alarms
    this.restart()
  }

  restart(): void {
    this.ringsAt = performance.now() + this.milliseconds
    this.alarms.add(this)
  }

  cancel(): void {
    this.alarms.remove(this)
  }
}
