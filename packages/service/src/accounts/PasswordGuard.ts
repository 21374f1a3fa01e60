import { setTimeout as wait } from 'node:timers/promises'
import { hour, minute } from '@quavella/qutils/durations'
import { AttemptLimit } from '../requests/AttemptLimit.ts'
import { isPassword } from './passwords.ts'

interface Attempt {
  /** Where it comes from. */
  readonly network: string
  /** The account, or what was typed when there is none. */
  readonly name: string
  readonly password: string
  /** Gives null for an account that has no password, undefined when there is no such account. */
  readonly readHash: () => string | null | undefined
  /** Named when the account's owner has been signed in there. */
  readonly device?: string | undefined
}

/** Checks the passwords of one kind of accounts, but not as often as somebody who guesses would need. */
export class PasswordGuard {
  /**
   * Ten at once, and ten more in the course of 30 minutes, by the account and where they come from: nobody alone can lock
   * owners out, not even where these were never signed in.
   */
  readonly #mistakes = new AttemptLimit({ most: 10, within: 30 * minute })
  /** By the account, but for its owner's devices: many networks together may guess hardly more than one. */
  readonly #mistakesOfStrangers = new AttemptLimit({ most: 100, within: hour })
  /** After these nobody learns there which names have an account. */
  readonly #mistakesFromNetwork = new AttemptLimit({ most: 100, within: hour })
  /** After these only owners' devices are heard there: some try one password on everybody. */
  readonly #guessesFromNetwork = new AttemptLimit({ most: 1000, within: hour })
  /** Milliseconds that the latest password took. */
  #checkingTime = 0

  /** Whether the password is right. A wrong name takes as long as a wrong password, so that nobody can try names. */
  async isRight({ network, name, password, readHash, device }: Attempt): Promise<boolean> {
    const hash = readHash()
    const account = name.trim().toLowerCase()
    const place = `${device ?? network} ${account}`
    // Others in the same network may have been wrong: whoever knows a password still gets in.
    const isNetworkTrusted = this.#mistakesFromNetwork.tryTake(network)
    const isHeard =
      (isNetworkTrusted || hash !== undefined) &&
      this.#mistakes.tryTake(place) &&
      (device !== undefined ||
        (this.#mistakesOfStrangers.tryTake(account) && this.#guessesFromNetwork.tryTake(network)))
    if (!isHeard) {
      await wait(this.#checkingTime)
      throw this.#mistakes.refusal
    }
    const start = performance.now()
    // Meanwhile another password may have taken its place.
    const isRight = (await isPassword(password, hash)) && readHash() === hash
    this.#checkingTime = performance.now() - start
    if (isRight) {
      if (isNetworkTrusted) this.#mistakesFromNetwork.giveBack(network)
      this.#mistakes.giveBack(place)
      if (device === undefined) {
        this.#mistakesOfStrangers.giveBack(account)
        this.#guessesFromNetwork.giveBack(network)
      }
    } else if (!isNetworkTrusted) throw this.#mistakes.refusal
    return isRight
  }
}
