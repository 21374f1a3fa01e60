/** Bodies that can be sent again as they are. */
export type RequestBody = string | Blob | FormData | URLSearchParams

/** One attempt of a request, as it passes the interceptors. */
export interface HttpRequest {
  readonly url: string
  readonly method: string
  /** The attempt's own: interceptors add theirs. */
  readonly headers: Headers
  readonly body: RequestBody | undefined
  /** Whether the session goes along; true only for the service's own origin. */
  readonly withCredentials: boolean
  /** Whether the request outlives its page. */
  readonly keepalive: boolean
  readonly signal: AbortSignal
  readonly onUploadProgress: ((count: number, total: number) => void) | undefined
}

export type Send = (request: HttpRequest) => Promise<Response>

/** Sees every attempt on its way out and its answer on the way back. */
export type Interceptor = (request: HttpRequest, send: Send) => Promise<Response>
