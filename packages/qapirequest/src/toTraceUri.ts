import { Origins } from './Origins.ts'

const untraced = /\/audio\/(notifications|metronome|ir2|previews)\//

/** Cuts the ids out of paths, so that the requests of one endpoint share one name. */
const rules: readonly [origin: keyof typeof Origins, path: RegExp, traced: string][] = [
  ['static', /^\/(loop|sampinst)\/.*/, '/$1/'],
  ['static', /^\/preset\/[^/]+\/(preview\.\w+).*/, '/preset/$1'],
  ['web', /^\/(user-assets\/[^/]+|download2|mixes|api\/projectjournals|api\/projectsnapshots)\/.*/, '/$1/'],
  ['web', /^\/api\/livecollaboration\/[^/]+\/key.*/, '/api/livecollaboration/key'],
  ['web', /^\/api\/talkbox\/(threads|comments)\/[^/]+/, '/api/talkbox/$1/**'],
  ['storage', /^\/upload\/[^/]+$/, '/upload/'],
]

/** The address under which a request is traced and its failures are grouped; none for the app's own sounds. */
export function toTraceUri(url: string): URL | undefined {
  if (untraced.test(url)) return undefined
  for (const [origin, path, traced] of rules) {
    const start = Origins[origin]
    const rest = url.slice(start.length)
    if (url.startsWith(start) && path.test(rest)) return parse(start + rest.replace(path, traced))
  }
  return parse(url)
}

const parse = (url: string) => (URL.canParse(url) ? new URL(url) : undefined)
