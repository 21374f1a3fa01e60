import { ServiceError } from '../ServiceError.ts'

/** Refuses whoever tries something too often. All counts begin anew together, so that they never pile up. */
export class AttemptLimit {
  readonly #limit: number
  readonly #minutes: number
  readonly #counts = new Map<string, number>()
  #end = 0

  constructor(limit: number, minutes: number) {
    this.#limit = limit
    this.#minutes = minutes
  }

  /** Counts an attempt before it is made, since many may run at once. */
  take(who: string) {
    const now = performance.now()
    if (now >= this.#end) {
      this.#counts.clear()
      this.#end = now + this.#minutes * 60_000
    }
    const count = this.#counts.get(who) ?? 0
    if (count >= this.#limit) {
      throw new ServiceError(
        'AccessDeniedException',
        `Too many attempts. Try again in ${this.#minutes} minutes.`,
      )
    }
    this.#counts.set(who, count + 1)
  }

  /** Takes back an attempt that has succeeded. */
  giveBack(who: string) {
    const count = this.#counts.get(who)
    if (count) this.#counts.set(who, count - 1)
  }
}
