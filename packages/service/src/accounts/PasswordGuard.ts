import { setTimeout as wait } from 'node:timers/promises'
import { AttemptLimit } from '../requests/AttemptLimit.ts'
import { isPassword } from './passwords.ts'

interface Attempt {
  /** The address that it comes from. */
  readonly ip: string
  /** The account, as it was typed. */
  readonly name: string
  readonly password: string
  /** Gives null for an account that has no password, undefined when there is no such account. */
  readonly readHash: () => string | null | undefined
  /** Named when the account's owner has been signed in there. */
  readonly device?: string | undefined
}

/** Checks the passwords of one kind of accounts, but not as often as somebody who guesses would need. */
export class PasswordGuard {
  readonly #mistakes = new AttemptLimit(10, 5)
  readonly #mistakesFromAddress = new AttemptLimit(100, 5)
  /** Milliseconds that the latest password took. */
  #checkingTime = 0

  /** Whether the password is right. A wrong name takes as long as a wrong password, so that nobody can try names. */
  async isRight({ ip, name, password, readHash, device = '' }: Attempt): Promise<boolean> {
    const hash = readHash()
    // Nobody can lock owners out: their devices have mistakes of their own.
    const account = `${device} ${name.trim().toLowerCase()}`
    // Others behind the same address may have been wrong: whoever knows a password still gets in.
    const isAddressTrusted = this.#mistakesFromAddress.tryTake(ip)
    if (!isAddressTrusted && hash === undefined) {
      await wait(this.#checkingTime)
      throw this.#mistakesFromAddress.refusal
    }
    this.#mistakes.take(account)
    const start = performance.now()
    // Meanwhile another password may have taken its place.
    const isRight = (await isPassword(password, hash)) && readHash() === hash
    this.#checkingTime = performance.now() - start
    if (isRight) {
      if (isAddressTrusted) this.#mistakesFromAddress.giveBack(ip)
      this.#mistakes.giveBack(account)
    } else if (!isAddressTrusted) throw this.#mistakesFromAddress.refusal
    return isRight
  }
}
