import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { minute } from '@quavella/qutils/durations'
import { ignored } from '@quavella/qutils/promises'
import type { MailServer } from '../settings/readChoices.ts'
import { linkLife } from './PasswordResets.ts'
import { checkMailServer, describeMailFailure, type Letter, sendLetter } from './sendLetter.ts'

const longestPause = 10 * minute

const toLine = (text: string) => text.replaceAll(/\s+/g, ' ')

/** A folder of letters. Each stays until the mail server has it; without one, whoever runs the service sends them. */
export class Outbox {
  readonly #folder: string
  readonly #findServer: () => MailServer | undefined
  readonly #firstPause: number
  readonly #closing = new AbortController()

  /** What can't be sent is tried again after a pause, and then after longer and longer ones. */
  constructor(folder: string, findServer: () => MailServer | undefined, firstPause = minute) {
    this.#folder = folder
    this.#findServer = findServer
    this.#firstPause = firstPause
  }

  get hasServer(): boolean {
    return this.#findServer() !== undefined
  }

  write({ to, subject, text }: Pick<Letter, 'to' | 'subject' | 'text'>) {
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 })
    const now = new Date()
    const lines = [
      `Date: ${now.toUTCString().replace('GMT', '+0000')}`,
      `To: ${toLine(to)}`,
      `Subject: ${toLine(subject)}`,
      'Content-Type: text/plain; charset=utf-8',
      '',
      ...text.split('\n'),
      '',
    ]
    const name = `${now.toISOString().replaceAll(':', '.')} ${randomUUID()}.eml`
    writeFileSync(join(this.#folder, name), lines.join('\r\n'), { mode: 0o600 })
    this.#send(name)
  }

  /** Sends what has been left from before the service began, and says so when the mail server takes nothing. */
  async open(): Promise<void> {
    const names = existsSync(this.#folder) ? readdirSync(this.#folder) : []
    for (const name of names) this.#send(name)
    const server = this.#findServer()
    if (!server) return
    await checkMailServer(server).catch((error) =>
      console.error(
        `No letters go out: ${describeMailFailure(error)}. Look at "mailServer" in settings.json.`,
      ),
    )
  }

  close() {
    this.#closing.abort()
  }

  #send(name: string) {
    this.#deliver(name).catch((error) => console.error(`A letter stays in ${this.#folder}: ${error}`))
  }

  async #deliver(name: string) {
    const file = join(this.#folder, name)
    const { signal } = this.#closing
    for (let pause = this.#firstPause; !signal.aborted; pause = Math.min(2 * pause, longestPause)) {
      const letter = readLetter(file)
      if (!letter || Date.now() - letter.date.getTime() > linkLife) return
      try {
        const server = this.#findServer()
        if (server) {
          await sendLetter(server, letter)
          return rmSync(file, { force: true })
        }
      } catch (error) {
        console.error(`A letter waits in ${this.#folder}: ${describeMailFailure(error)}.`)
      }
      await ignored(wait(pause, undefined, { signal, ref: false }))
    }
  }
}

/** None when somebody has taken it away, or it is no letter of the service. */
function readLetter(file: string): Letter | undefined {
  const id = / ([\da-f-]{36})\.eml$/.exec(file)?.[1]
  if (!id || !existsSync(file)) return undefined
  const [head = '', ...paragraphs] = readFileSync(file, 'utf8').split('\r\n\r\n')
  const field = (name: string) => new RegExp(`^${name}: (.*)$`, 'm').exec(head)?.[1]?.trim() ?? ''
  return {
    id,
    date: new Date(field('Date')),
    to: field('To'),
    subject: field('Subject'),
    text: paragraphs.join('\n\n').replaceAll('\r\n', '\n'),
  }
}
