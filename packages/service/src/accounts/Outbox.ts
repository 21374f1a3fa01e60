import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

interface Mail {
  readonly to: string
  readonly subject: string
  readonly text: string
}

const toLine = (text: string) => text.replaceAll(/\s+/g, ' ')

/** A folder of letters for whoever runs the service to send: it reaches no other machine by itself. */
export class Outbox {
  readonly #folder: string

  constructor(folder: string) {
    this.#folder = folder
  }

  write({ to, subject, text }: Mail) {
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
  }
}
