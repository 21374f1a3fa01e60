import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { only, record, text, type Values } from '@quavella/qutils/codecs'
import { id, line } from '@quavella/qv_api_client/contract/fields'
import { localPath } from '../requests/localPath.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import type { Database } from '../storage/Database.ts'
import { keepSecret } from '../storage/keepSecret.ts'

/** Seconds that a launch is good for. */
const life = 600

/** Since the epoch. */
const seconds = () => Math.floor(Date.now() / 1000)

const fields = {
  /** The student's id on the platform. */
  user: only(line, 'an id', (value) => value !== ''),
  name: line,
  /** The page to open: "/home/creator/projects". */
  path: localPath,
  /** Seconds since the epoch. */
  time: only(text, 'a time in seconds', (value) => /^\d{1,12}$/.test(value)),
  /** Different each time. */
  nonce: id,
}
const signedLaunch = record({ ...fields, sig: line })
type Launch = Values<typeof fields>

const encode = ({ user, name, path, time, nonce }: Launch) =>
  new URLSearchParams({ user, name, path, time, nonce }).toString()

const sign = (launch: Launch, secret: string) =>
  createHmac('sha256', secret).update(encode(launch)).digest('hex')

/** The learning platforms that may send students here. Each shares a secret with the service. */
export class LearningPlatforms {
  readonly #database: Database
  readonly #folder: string

  constructor(database: Database, dataFolder: string) {
    this.#database = database
    this.#folder = dataFolder
  }

  /** What a platform sends to let a student in: an encoded form. The platform becomes known by its first one. */
  launch(platform: string, { user, name, path }: Pick<Launch, 'user' | 'name' | 'path'>): string {
    const secret = keepSecret(this.#folder, fileOf(platform), () => randomBytes(32).toString('base64url'))
    const nonce = randomBytes(16).toString('base64url')
    const launch = { user, name, path, time: `${seconds()}`, nonce }
    return `${encode(launch)}&sig=${sign(launch, secret)}`
  }

  /** Accepts what `launch` made, or what the platform made in the same way; each only once. */
  accept(platform: string, form: unknown): Launch {
    const secret = this.#findSecret(platform)
    if (!secret) throw new ServiceError('NotFoundException', 'There is no such learning platform.')
    const launch = readLaunch(form, secret)
    if (!launch || Math.abs(seconds() - Number(launch.time)) > life || !this.#isNew(platform, launch)) {
      throw new ServiceError('AccessDeniedException', 'This launch is not valid, or not any more.')
    }
    return launch
  }

  #findSecret(platform: string): string | undefined {
    const name = fileOf(platform)
    return existsSync(join(this.#folder, name)) ? keepSecret(this.#folder, name, () => '') : undefined
  }

  #isNew(platform: string, { nonce, time }: Launch): boolean {
    this.#database.run('DELETE FROM launches WHERE time < ?', seconds() - life)
    const { changes } = this.#database.run(
      'INSERT INTO launches VALUES (?, ?, ?) ON CONFLICT DO NOTHING',
      platform,
      nonce,
      Number(time),
    )
    return changes === 1
  }
}

const fileOf = (platform: string) => `launch-${platform}.key`

function readLaunch(form: unknown, secret: string): Launch | undefined {
  try {
    const { sig, ...launch } = signedLaunch.read(form as never)
    const [expected, given] = [sign(launch, secret), sig].map((text) => Buffer.from(text))
    return expected && given?.length === expected.length && timingSafeEqual(given, expected)
      ? launch
      : undefined
  } catch {
    return undefined
  }
}
