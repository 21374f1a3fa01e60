import { Origins } from '@quavella/qapirequest/Origins'
import { dictionary, encoded, type MembersOf, optional, record, text } from '@quavella/qutils/codecs'
import { ignored } from '@quavella/qutils/promises'
import { type PushMessage, pushStreamPath } from '@quavella/qv_api_client/contract/appServices'

const pushMessage = encoded(
  record({
    id: text,
    notification: optional(record({ title: text, body: text })),
    data: dictionary(text),
  } satisfies MembersOf<PushMessage>),
)

/** Done when the service has nothing more to send to this device, or when nobody wants it. */
const listen = (token: string, onMessage: (message: PushMessage) => void, signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    const source = new EventSource(`${Origins.web}${pushStreamPath}?token=${token}`)
    source.onmessage = ({ data }) => onMessage(pushMessage.read(data))
    source.onerror = () => {
      // A broken connection mends itself.
      if (source.readyState === EventSource.CLOSED) resolve()
    }
    signal.addEventListener('abort', () => {
      source.close()
      resolve()
    })
  })

/**
 * Takes each message that the service sends to this device, until the returned function is called. Of all open
 * pages only one listens: a browser has few connections to one place, and every listener keeps one of them.
 */
export function listenForMessages(token: string, onMessage: (message: PushMessage) => void): () => void {
  const end = new AbortController()
  const { signal } = end
  void ignored(navigator.locks.request('push messages', { signal }, () => listen(token, onMessage, signal)))
  return () => end.abort()
}
