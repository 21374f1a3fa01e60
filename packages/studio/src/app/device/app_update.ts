import { Origins } from '@quavella/qapirequest/Origins'
import type { MembersOf } from '@quavella/qutils/codecs'
import { record, text } from '@quavella/qutils/codecs'
import { parseInteger } from '@quavella/qutils/numbers'
import type { MinimumVersion } from '@quavella/qv_api_client/contract/appServices'
import manifest from '../../../package.json' with { type: 'json' }

/** In milliseconds. */
const lifetime = 600_000
/** In milliseconds. Every navigation waits for the answer, and a host that hangs must not hold it up. */
const versionTimeout = 5000

const minimumVersion = record({ android: text } satisfies MembersOf<MinimumVersion>)

/** Whether version a is older than version b; both have three parts. */
export function versionLessThan(a: string, b: string): boolean {
  const [parts, otherParts] = [a, b].map((version) => version.split('.').map(parseInteger))
  for (const place of [0, 1, 2]) {
    const [part, otherPart] = [parts?.[place], otherParts?.[place]]
    if (part === undefined || otherPart === undefined) throw new RangeError(`Not two versions: ${a}, ${b}`)
    if (part !== otherPart) return part < otherPart
  }
  return false
}

async function isTooOld(): Promise<boolean> {
  try {
    const url = `${Origins.static}/mobile-studio/minimum-version.json`
    const response = await fetch(url, { signal: AbortSignal.timeout(versionTimeout) })
    return versionLessThan(manifest.version, minimumVersion.read(await response.json()).android)
  } catch {
    // Whoever cannot be asked does not lock people out.
    return false
  }
}

let lastCheck = { time: -Infinity, isTooOld: false }

/** Whether the service no longer gets along with this version of the app. */
export async function shouldForceUpdate(): Promise<boolean> {
  if (lastCheck.time < Date.now() - lifetime) lastCheck = { isTooOld: await isTooOld(), time: Date.now() }
  return lastCheck.isTooOld
}
