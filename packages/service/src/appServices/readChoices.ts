import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { only, optional, record, text } from '@quavella/qutils/codecs'
import { line } from '@quavella/qv_api_client/contract/fields'

const choices = record({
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
})

/** What whoever runs the service has chosen for its apps, in a file that they may write and change at any time. */
export function readChoices(dataFolder: string): ReturnType<typeof choices.read> {
  const file = join(dataFolder, 'settings.json')
  try {
    return choices.read(JSON.parse(readFileSync(file, 'utf8')))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return choices.read({})
    throw new Error(`The file ${file} cannot be used: ${(error as Error).message}`)
  }
}
