import { minute } from '@quavella/qutils/durations'
import { ServiceError } from './ServiceError.ts'

interface Limit {
  /** So many attempts may come at once. */
  readonly most: number
  /** Milliseconds, in the course of which as many come free again, one after the other. */
  readonly within: number
}

/** Refuses whoever tries something too often: `new AttemptLimit({ most: 100, within: hour })`. */
export class AttemptLimit {
  readonly #most: number
  /** Milliseconds after which another attempt is free. */
  readonly #pause: number
  /** From when on each of them has all attempts again. */
  readonly #rested = new Map<string, number>()
  #nextCleaning = 0

  constructor({ most, within }: Limit) {
    this.#most = most
    this.#pause = within / most
  }

  get refusal(): ServiceError {
    const minutes = Math.ceil(this.#pause / minute)
    const message = `Too many attempts. Try again in ${minutes === 1 ? 'a minute' : `${minutes} minutes`}.`
    return new ServiceError('AccessDeniedException', message)
  }

  /** Counts an attempt before it is made, since many may run at once. False when there were too many. */
  tryTake(who: string): boolean {
    const now = Math.floor(performance.now())
    this.#forgetRested(now)
    const rested = Math.max(now, this.#rested.get(who) ?? 0) + this.#pause
    if (rested > now + this.#most * this.#pause) return false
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
    this.#nextCleaning = now + this.#most * this.#pause
    for (const [who, rested] of this.#rested) if (rested <= now) this.#rested.delete(who)
  }
}
