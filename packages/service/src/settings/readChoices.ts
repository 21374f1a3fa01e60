import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import {
  type Codec,
  type Codecs,
  integer,
  Misfit,
  Misfits,
  only,
  optional,
  or,
  type ReadBy,
  record,
  text,
  type Values,
} from '@quavella/qutils/codecs'
import { isObject } from '@quavella/qutils/json'
import { line } from '@quavella/qv_api_client/contract/fields'
import { SetupError } from './SetupError.ts'

/** Refuses names that it doesn't know: they are slips of the pen. */
function choice<Members extends Codecs>(members: Members): Codec<Values<Members>> {
  const codec = record(members)
  return {
    write: codec.write,
    read(json) {
      const stranger = isObject(json) && Object.keys(json).find((name) => !Object.hasOwn(members, name))
      if (stranger) throw new Misfit(`an object without "${stranger}"`, `"${stranger}" is no setting`)
      return codec.read(json)
    },
  }
}

const filled = only(line, 'a text', (value) => value.trim() !== '')

const mailServer = choice({
  host: filled,
  port: or(
    only(integer, 'a port', (port) => port > 0 && port < 65_536),
    587,
  ),
  user: optional(filled),
  password: optional(filled),
  /** Whom letters come from: "studio@example.org" or "Studio <studio@example.org>". */
  from: only(line, 'an e-mail address', (sender) => /^[^<>]+@[^<>\s]+$|<[^<>\s]+@[^<>\s]+>$/.test(sender)),
})
export type MailServer = ReadBy<typeof mailServer>

const signinClient = optional(choice({ id: filled, secret: filled }))

const choices = choice({
  /** An empty one would make everybody a member of the staff. */
  staffEmailDomain: optional(only(line, 'a domain after an "@"', (domain) => /^@./.test(domain))),
  supportHost: optional(line),
  errorTrackingDsn: optional(line),
  analyticsUrl: optional(line),
  marketingUrl: optional(line),
  communityUrl: optional(line),
  /** Older apps ask for an update. */
  minimumVersion: optional(
    only(text, 'a version such as "1.2.0"', (version) => /^\d+\.\d+\.\d+$/.test(version)),
  ),
  mailServer: optional(mailServer),
  googleClient: signinClient,
  facebookClient: signinClient,
  microsoftClient: signinClient,
  /** The key is a file in the data folder, as Apple hands it out. */
  appleClient: optional(choice({ id: filled, team: filled, keyId: filled, keyFile: filled })),
})
export type Choices = ReadBy<typeof choices>

/** By data folder: what was read last without a fault, and the fault that has been told of since. */
const latest = new Map<string, { readonly choices: Choices; fault?: string }>()

/**
 * What whoever runs the service has chosen, in a file that they may write and change at any time. Once it has been
 * read, a mistake in it keeps nobody out: all stays as it was until that is put right.
 */
export function readChoices(dataFolder: string): Choices {
  const before = latest.get(dataFolder)
  try {
    const choices = readFile(dataFolder)
    latest.set(dataFolder, { choices })
    return choices
  } catch (error) {
    if (!before) throw error
    const { message } = error as Error
    if (message !== before.fault)
      console.error(`${message} Until that is put right, what it said before holds.`)
    before.fault = message
    return before.choices
  }
}

/** The file holds secrets, so no complaint shows what stands there. */
function readFile(dataFolder: string): Choices {
  const file = join(dataFolder, 'settings.json')
  const refuse = (problem: string) => new SetupError(`The file ${file} cannot be used: ${problem}.`)
  let content: string
  try {
    content = readFileSync(file, 'utf8')
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'ENOENT') return choices.read({})
    throw refuse(`reading it ends with ${code}`)
  }
  try {
    return choices.read(JSON.parse(content))
  } catch (error) {
    if (error instanceof Misfits) {
      const kinds = Object.entries(error.members).map(([name, kind]) => `"${name}" must be ${kind}`)
      throw refuse(kinds.join(', and '))
    }
    if (error instanceof Misfit) throw refuse(`it must be ${error.expected}`)
    throw refuse('it is no JSON; look for a comma or a quotation mark that is missing or too many')
  }
}
