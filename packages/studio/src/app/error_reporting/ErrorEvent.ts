import { ApiException } from '@quavella/qapirequest/ApiException'
import { RemoteException } from '@quavella/qapirequest/RemoteException'
import { toTraceUri } from '@quavella/qapirequest/toTraceUri'
import { describeError } from '@quavella/qlogger/describeError'
import { maskSecrets } from '@quavella/qlogger/maskSecrets'

/** One failure, or one message, as those who mend the app get to see it: without secrets. */
export interface ErrorEvent {
  readonly level: 'fatal' | 'error' | 'info'
  /** The kind of error; messages have none. */
  readonly type?: string
  /** In one line. */
  readonly title: string
  /** With the places in the code, and the causes. */
  readonly text: string
  readonly tags: Readonly<Record<string, string>>
  /** Events with the same one stand together. Without it they are grouped by their places in the code. */
  readonly fingerprint?: readonly string[]
}

/** What a failed request adds. */
function describeRequest(error: ApiException | RemoteException) {
  const path = toTraceUri(error.uri)?.pathname
  const url = maskSecrets(error.uri)
  const status = String(error.statusCode)
  return {
    title: `${path ?? url} with status ${status}`,
    tags: { 'http.url': url, 'http.status_code': status },
    fingerprint: path === undefined ? [error.name] : [error.name, path],
  }
}

/** What a failed request had sent is for the log alone: it may say who somebody is. */
const sentData = /^-->.*\n?/gm
/** The service takes no longer reports, and an answer in the way of one may be a whole page. */
const longestText = 10_000

const describe = (error: unknown): string =>
  maskSecrets(describeError(error)).replace(sentData, '').slice(0, longestText)

/** `context` says in a few words what failed. */
export function describeFailure(level: 'fatal' | 'error', error: unknown, context?: string): ErrorEvent {
  const isRequest = error instanceof ApiException || error instanceof RemoteException
  const { tags, ...request } = isRequest ? describeRequest(error) : {}
  const text = describe(error)
  return {
    level,
    type: error instanceof Error ? error.name : typeof error,
    title: text.split('\n', 1)[0] as string,
    text,
    ...request,
    tags: { ...tags, ...(context !== undefined && { 'error.context': context }) },
  }
}

export function describeMessage(message: string): ErrorEvent {
  const text = maskSecrets(message)
  return { level: 'info', title: text, text, tags: {} }
}
