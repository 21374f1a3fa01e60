import { randomInt } from 'node:crypto'
import type { Database } from '../storage/Database.ts'
import { askForSum } from './askForSum.ts'
import { captchaLetters, drawCaptcha } from './drawCaptcha.ts'
import type { Session } from './Sessions.ts'

const wrongTries = 20

/** Show that a visitor is a person: by the text of a picture, or by the answer to a question for who can't see. */
export class Captchas {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  /** A PNG file with a text to repeat. */
  draw(session: Session): Buffer {
    const text = Array.from({ length: 5 }, () => captchaLetters[randomInt(captchaLetters.length)]).join('')
    this.#expect(session, text)
    return drawCaptcha(text)
  }

  /** The language is that of the words: "sv". */
  ask(session: Session, language: string): string {
    const { question, answer } = askForSum(language)
    this.#expect(session, answer)
    return question
  }

  /** What the session was shown before is no longer good. */
  #expect({ key }: Session, answer: string) {
    this.#database.run('UPDATE sessions SET captcha = ?, captcha_tries = 0 WHERE key = ?', answer, key)
  }

  /** Whether the text is right. A wrong one uses nothing up, since the visitor keeps seeing what was asked. */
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
