import { createTransport } from 'nodemailer'
import type { MailServer } from '../settings/readChoices.ts'
import { isLocalName } from '../settings/Settings.ts'

export interface Letter {
  readonly to: string
  readonly subject: string
  readonly text: string
  readonly date: Date
  /** The same each time it is tried, so that nobody gets it twice. */
  readonly id: string
}

/** Milliseconds until the mail server must have greeted. */
const greetingTimeout = 20_000
/**
 * Milliseconds that it may say nothing later: some look through a letter for minutes before they say that they have it.
 * Whoever doesn't wait for that sends it twice.
 */
const socketTimeout = 600_000
/** The port on which a connection is encrypted from its beginning. */
const encryptedPort = 465

function connect({ host, port, user, password }: MailServer) {
  const isHere = isLocalName(host)
  return createTransport({
    host,
    port,
    secure: port === encryptedPort,
    // On this machine it hardly has a certificate for "localhost".
    tls: { rejectUnauthorized: !isHere },
    // No password travels where others can read it.
    requireTLS: !isHere && password !== undefined,
    ...(user !== undefined && { auth: { user, pass: password ?? '' } }),
    connectionTimeout: greetingTimeout,
    greetingTimeout,
    socketTimeout,
  })
}

export async function sendLetter(server: MailServer, { to, id, ...letter }: Letter): Promise<void> {
  const { from } = server
  await connect(server).sendMail({
    ...letter,
    from,
    // As an object it is one address, whatever stands in it.
    to: { name: '', address: to },
    messageId: `<${id}@${/@([^<>]+)/.exec(from)?.[1]}>`,
    // No out-of-office note answers it.
    headers: { 'Auto-Submitted': 'auto-generated' },
  })
}

/** Fails when the mail server can't be reached, or lets nobody in with this name and password. */
export async function checkMailServer(server: MailServer): Promise<void> {
  await connect(server).verify()
}

/** Without what the server says, which may name people. */
export function describeMailFailure(error: unknown): string {
  const { code, responseCode, message } = error as Error & { code?: string; responseCode?: number }
  if (code === 'EAUTH') return 'the mail server refuses the user or the password'
  return responseCode ? `the mail server answers ${responseCode}` : message
}
