import { setTimeout as wait } from 'node:timers/promises'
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
   * By the account and where they come from: nobody alone can lock owners out, not even where these were never signed
   * in.
   */
  readonly #mistakes = new AttemptLimit(10, 30)
  /** By the account, but for its owner's devices: many networks together may guess hardly more than one. */
  readonly #mistakesOfStrangers = new AttemptLimit(100, 60)
  readonly #mistakesFromNetwork = new AttemptLimit(100, 60)
  /** Milliseconds that the latest password took. */
  #checkingTime = 0

  /** Whether the password is right. A wrong name takes as long as a wrong password, so that nobody can try names. */
  async isRight({ network, name, password, readHash, device }: Attempt): Promise<boolean> {
    const hash = readHash()
    const account = name.trim().toLowerCase()
    // Others in the same network may have been wrong: whoever knows a password still gets in.
    const isNetworkTrusted = this.#mistakesFromNetwork.tryTake(network)
    if (!isNetworkTrusted && hash === undefined) {
      await wait(this.#checkingTime)
      throw this.#mistakesFromNetwork.refusal
    }
    const place = `${device ?? network} ${account}`
    this.#mistakes.take(place)
    if (!device) this.#mistakesOfStrangers.take(account)
    const start = performance.now()
    // Meanwhile another password may have taken its place.
    const isRight = (await isPassword(password, hash)) && readHash() === hash
    this.#checkingTime = performance.now() - start
    if (isRight) {
      if (isNetworkTrusted) this.#mistakesFromNetwork.giveBack(network)
      this.#mistakes.giveBack(place)
      if (!device) this.#mistakesOfStrangers.giveBack(account)
    } else if (!isNetworkTrusted) throw this.#mistakesFromNetwork.refusal
    return isRight
  }
}
