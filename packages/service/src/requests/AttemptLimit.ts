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

  get refusal(): ServiceError {
    const message = `Too many attempts. Try again in ${this.#minutes} minutes.`
    return new ServiceError('AccessDeniedException', message)
  }

  /** Counts an attempt before it is made, since many may run at once. False when there were too many. */
  tryTake(who: string): boolean {
    const now = performance.now()
    if (now >= this.#end) {
      this.#counts.clear()
      this.#end = now + this.#minutes * 60_000
    }
    const count = this.#counts.get(who) ?? 0
    if (count >= this.#limit) return false
    this.#counts.set(who, count + 1)
    return true
  }

  take(who: string) {
    if (!this.tryTake(who)) throw this.refusal
  }

  /** Takes back an attempt that has succeeded. */
  giveBack(who: string) {
    const count = this.#counts.get(who)
    if (count) this.#counts.set(who, count - 1)
  }
}
