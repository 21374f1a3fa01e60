import type { HttpRequest } from './HttpRequest.ts'
import { OfflineException } from './RemoteException.ts'

/** Browsers and their workers have it; Node does not. */
declare const XMLHttpRequest: (new () => ProgressingRequest) | undefined

interface ProgressingRequest {
  responseType: string
  withCredentials: boolean
  readonly status: number
  readonly response: ArrayBuffer
  readonly upload: { onprogress: (event: { loaded: number; total: number }) => void }
  onload: () => void
  onerror: () => void
  onabort: () => void
  open(method: string, url: string): void
  setRequestHeader(name: string, value: string): void
  getAllResponseHeaders(): string
  send(body: HttpRequest['body']): void
  abort(): void
}

/** The end of every chain of interceptors: the network. */
export async function sendRequest(request: HttpRequest): Promise<Response> {
  const { onUploadProgress } = request
  if (onUploadProgress && typeof XMLHttpRequest === 'function')
    return sendWithProgress(new XMLHttpRequest(), request, onUploadProgress)

  const { url, method, headers, body = null, withCredentials, keepalive, signal } = request
  // Built outside the attempt: a malformed request is a fault of its caller, not of the network.
  const outgoing = new Request(url, {
    method,
    headers,
    body,
    credentials: withCredentials ? 'include' : 'omit',
    keepalive,
    signal,
  })
  const response = await orOffline(url, fetch(outgoing))
  onUploadProgress?.(1, 1)
  return response
}

/** Whatever breaks a transfer leaves it open what the service did. */
export const orOffline = <Value>(uri: string, transfer: Promise<Value>): Promise<Value> =>
  transfer.catch((cause) => {
    throw new OfflineException({ message: '', uri, statusCode: 0 }, { cause })
  })

/** `fetch` says nothing about the bytes it has sent. */
function sendWithProgress(
  xhr: ProgressingRequest,
  { url, method, headers, body, withCredentials, signal }: HttpRequest,
  onUploadProgress: (count: number, total: number) => void,
): Promise<Response> {
  xhr.open(method, url)
  xhr.responseType = 'arraybuffer'
  xhr.withCredentials = withCredentials
  for (const [name, value] of headers) xhr.setRequestHeader(name, value)
  xhr.upload.onprogress = ({ loaded, total }) => onUploadProgress(loaded, total)

  const { promise, resolve, reject } = Promise.withResolvers<Response>()
  xhr.onload = () => resolve(toResponse(xhr))
  xhr.onerror = xhr.onabort = () => reject(new Error('The transfer broke off'))
  const abort = () => xhr.abort()
  signal.addEventListener('abort', abort)
  if (signal.aborted) reject(signal.reason)
  else xhr.send(body)
  return orOffline(
    url,
    promise.finally(() => signal.removeEventListener('abort', abort)),
  )
}

function toResponse(xhr: ProgressingRequest): Response {
  const headers = new Headers()
  for (const [, name, value] of xhr.getAllResponseHeaders().matchAll(/^(.+?): (.*?)\r?$/gm)) {
    headers.append(name as string, value as string)
  }
  // Some statuses allow no body, not even an empty one.
  return new Response(xhr.response.byteLength > 0 ? xhr.response : null, { status: xhr.status, headers })
}
