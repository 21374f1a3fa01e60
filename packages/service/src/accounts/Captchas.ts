import { randomInt } from 'node:crypto'
import type { Database } from '../storage/Database.ts'
import { captchaLetters, drawCaptcha } from './drawCaptcha.ts'
import type { Session } from './Sessions.ts'

const wrongTries = 20

/** Pictures with a text that a visitor has to repeat; each belongs to one session. */
export class Captchas {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  /** A PNG file. The picture before it is no longer good. */
  draw({ key }: Session): Buffer {
    const text = Array.from({ length: 5 }, () => captchaLetters[randomInt(captchaLetters.length)]).join('')
    this.#database.run('UPDATE sessions SET captcha = ?, captcha_tries = 0 WHERE key = ?', text, key)
    return drawCaptcha(text)
  }

  /** Whether the text is right. A wrong one does not use the picture up, since the visitor keeps seeing it. */
  use({ key }: Session, text: string): boolean {
    const { changes } = this.#database.run(
      'UPDATE sessions SET captcha = NULL WHERE key = ? AND captcha = ? AND captcha_tries < ?',
      key,
      text.replaceAll(/\s/g, '').toUpperCase(),
      wrongTries,
    )
    if (changes === 1) return true
    this.#database.run('UPDATE sessions SET captcha_tries = captcha_tries + 1 WHERE key = ?', key)
    return false
  }
}
