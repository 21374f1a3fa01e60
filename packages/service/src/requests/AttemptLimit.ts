import { ServiceError } from './ServiceError.ts'

/**
 * Refuses whoever tries something too often: so many attempts may come at once, and as many again in the course of so
 * many minutes, one after the other.
 */
export class AttemptLimit {
  readonly #limit: number
  /** Milliseconds after which another attempt is free. */
  readonly #pause: number
  /** From when on each of them has all attempts again. */
  readonly #rested = new Map<string, number>()
  #nextCleaning = 0

  constructor(limit: number, minutes: number) {
    this.#limit = limit
    this.#pause = (minutes * 60_000) / limit
  }

  get refusal(): ServiceError {
    const minutes = Math.ceil(this.#pause / 60_000)
    const message = `Too many attempts. Try again in ${minutes === 1 ? 'a minute' : `${minutes} minutes`}.`
    return new ServiceError('AccessDeniedException', message)
  }

  /** Counts an attempt before it is made, since many may run at once. False when there were too many. */
  tryTake(who: string): boolean {
    const now = Math.floor(performance.now())
    this.#forgetRested(now)
    const rested = Math.max(now, this.#rested.get(who) ?? 0) + this.#pause
    if (rested > now + this.#limit * this.#pause) return false
    this.#rested.set(who, rested)
    return true
  }

  take(who: string) {
    if (!this.tryTake(who)) throw this.refusal
  }

  /** Takes back an attempt that has succeeded. */
  giveBack(who: string) {
    const rested = this.#rested.get(who)
    if (rested) this.#rested.set(who, rested - this.#pause)
  }

  #forgetRested(now: number) {
    if (now < this.#nextCleaning) return
    this.#nextCleaning = now + this.#limit * this.#pause
    for (const [who, rested] of this.#rested) if (rested <= now) this.#rested.delete(who)
  }
}
