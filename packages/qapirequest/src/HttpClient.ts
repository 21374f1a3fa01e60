import { type Alarm, Alarms } from '@quavella/qutils/Alarms'
import { decodeWithExtraLogs, type Json } from '@quavella/qutils/json'
import { toExternalProgressCallback } from '@quavella/qutils/ProgressConverter'
import { pause } from '@quavella/qutils/pause'
import { ignored } from '@quavella/qutils/promises'
import { TaskOrchestrator } from '@quavella/qutils/TaskOrchestrator'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { ApiException } from './ApiException.ts'
import type { Interceptor, RequestBody, Send } from './HttpRequest.ts'
import { Origins } from './Origins.ts'
import {
  CanceledError,
  NotYetAvailableException,
  OfflineException,
  RemoteException,
} from './RemoteException.ts'
import { DefaultRetry, type Retry } from './Retry.ts'
import { orOffline, sendRequest } from './sendRequest.ts'
import { noOpTracer, type Span, type Tracer } from './Tracer.ts'
import { toException } from './toException.ts'
import { toTraceUri } from './toTraceUri.ts'

interface ResponseBodies {
  text: string
  json: Json
  bytes: Uint8Array<ArrayBuffer>
}

type ResponseType = keyof ResponseBodies

interface HttpResponse<Body> {
  readonly status: number
  readonly headers: Headers
  readonly data: Body
}

export interface RequestOptions<Type extends ResponseType = 'text'> {
  readonly method?: string
  readonly headers?: Readonly<Record<string, string>>
  readonly queryParams?: Readonly<Record<string, string | number>>
  /** A text goes as JSON unless a header says otherwise. */
  readonly sendData?: RequestBody
  /** "text" unless given. */
  readonly responseType?: Type
  readonly cancelToken?: AbortSignal | undefined
  /** From 0 to 1. */
  readonly onProgress?: ((ratio: number) => void) | undefined
  readonly onUploadProgress?: ((ratio: number) => void) | undefined
  /** Whether sending it twice does no harm; only then is it repeated after a lost answer. */
  readonly idempotent?: boolean
  readonly retry?: Retry | undefined
  /** Milliseconds in which nothing arrives before an attempt counts as lost. */
  readonly timeout?: number
  /** Lets the request outlive its page. */
  readonly keepalive?: boolean
}

/** The way of the typed clients and the uploads to the network: bounded, repeated where that helps, with typed failures. */
export class HttpClient {
  private readonly tasks = new TaskOrchestrator(64)
  private readonly interceptors: Interceptor[] = []
  private readonly alarms = new Alarms()
  private readonly tracer: Tracer

  constructor(tracer = noOpTracer) {
    this.tracer = tracer
  }

  /** Later ones stand nearer to the network. */
  addInterceptor(interceptor: Interceptor): void {
    this.interceptors.push(interceptor)
  }

  /** Fails with an `ApiException`, a `RemoteException` or a `CanceledError`. */
  async request<Type extends ResponseType = 'text'>(
    url: string,
    options: RequestOptions<Type> = {},
  ): Promise<HttpResponse<ResponseBodies[Type]>> {
    const { cancelToken, method = 'GET' } = options
    const span = this.startSpan(method, url)
    const cancelled = Promise.withResolvers<never>()
    const cancel = () => cancelled.reject(new CanceledError())
    if (cancelToken?.aborted) cancel()
    cancelToken?.addEventListener('abort', cancel)
    try {
      const run = () => this.repeat(url, options, span, cancelled.promise)
      const response = await Promise.race([cancelled.promise, this.tasks.run({ id: createUuid(), run })])
      return response as HttpResponse<ResponseBodies[Type]>
    } finally {
      cancelToken?.removeEventListener('abort', cancel)
      span?.end()
    }
  }

  /** Starts a request that a closing page leaves behind; nobody learns how it ends. */
  postWithKeepalive(url: string): void {
    const headers = { 'X-Authtoken': '', 'X-Project-Access-Token': '' }
    ignored(this.request(url, { method: 'POST', headers, keepalive: true }))
  }

  private startSpan(method: string, url: string): Span | undefined {
    const traced = toTraceUri(url)
    if (!traced) return undefined
    const span = this.tracer.startSpan(`${method} ${traced.pathname}`)
    span.setTag('http.host', traced.host)
    span.setTag('http.method', method)
    return span
  }

  /** All attempts and the waits between them keep the request's one place among those that run. */
  private async repeat(
    url: string,
    options: RequestOptions<ResponseType>,
    span: Span | undefined,
    cancelled: Promise<never>,
  ): Promise<HttpResponse<ResponseBodies[ResponseType]>> {
    for (let retry = options.retry ?? new DefaultRetry(); ; ) {
      try {
        return await this.attempt(url, options)
      } catch (error) {
        if (options.cancelToken?.aborted) throw error
        if (span) describeFailure(span, error)
        const next = retry.iterate(error, options.idempotent ?? false)
        if (!next) throw error
        await Promise.race([cancelled, pause(next.delay)])
        retry = next.retry
      }
    }
  }

  private async attempt(url: string, options: RequestOptions<ResponseType>) {
    const { cancelToken, onProgress, onUploadProgress, responseType = 'text', sendData, timeout } = options
    const silence = new SilenceTimer(timeout, this.alarms)
    const isWatched = onProgress !== undefined || timeout !== undefined
    try {
      const request = {
        url: withQuery(url, options.queryParams),
        method: options.method ?? 'GET',
        headers: new Headers(options.headers),
        body: sendData,
        withCredentials: url.startsWith(`${Origins.web}/`),
        keepalive: options.keepalive ?? false,
        signal: cancelToken ? AbortSignal.any([cancelToken, silence.signal]) : silence.signal,
        onUploadProgress: onUploadProgress && silence.watch(onUploadProgress),
      }
      if (typeof sendData === 'string' && !request.headers.has('content-type')) {
        request.headers.set('content-type', 'application/json')
      }
      const send = this.interceptors.reduceRight<Send>(
        (next, interceptor) => (outgoing) => interceptor(outgoing, next),
        sendRequest,
      )
      const response = await send(request)
      const bytes = await orOffline(
        request.url,
        readBody(response, isWatched ? silence.watch(onProgress) : undefined),
      )
      if (!isSuccess(response.status)) {
        throw toException(request, response, new TextDecoder().decode(bytes))
      }
      // The service has its pages for browsers. One that comes here is the log-in of a network, or the like.
      if (/^text\/html/i.test(response.headers.get('content-type') ?? '')) {
        throw new OfflineException({ message: 'A page came', uri: request.url, statusCode: response.status })
      }
      return { status: response.status, headers: response.headers, data: decoders[responseType](bytes) }
    } finally {
      silence.end()
    }
  }
}

/** Aborts an attempt during which nothing has been heard for too long. */
class SilenceTimer {
  private readonly controller = new AbortController()
  private readonly alarm: Alarm | undefined

  constructor(timeout: number | undefined, alarms: Alarms) {
    if (timeout !== undefined) this.alarm = alarms.set(timeout, () => this.controller.abort())
  }

  get signal(): AbortSignal {
    return this.controller.signal
  }

  /** A callback for byte counts that also proves the transfer alive. */
  watch(onProgress: ((ratio: number) => void) | undefined): (count: number, total: number) => void {
    const report = onProgress && toExternalProgressCallback(onProgress)
    return (count, total) => {
      this.alarm?.restart()
      report?.(count, total)
    }
  }

  end(): void {
    this.alarm?.cancel()
  }
}

const decoders: { [Type in ResponseType]: (bytes: Uint8Array<ArrayBuffer>) => ResponseBodies[Type] } = {
  text: (bytes) => new TextDecoder().decode(bytes),
  json: (bytes) => decodeWithExtraLogs(new TextDecoder().decode(bytes)),
  bytes: (bytes) => bytes,
}

/** 304 comes when a caller asks for changes only; 308 answers every chunk of an upload but the last. */
const isSuccess = (status: number): boolean =>
  (status >= 200 && status < 300) || status === 304 || status === 308

function withQuery(url: string, params: RequestOptions['queryParams']): string {
  if (!params) return url
  const texts = Object.entries(params).map(([name, value]) => [name, String(value)])
  return `${url}?${new URLSearchParams(texts)}`
}

async function readBody(
  response: Response,
  onProgress: ((count: number, total: number) => void) | undefined,
): Promise<Uint8Array<ArrayBuffer>> {
  // To count the bytes of a large body holds up the page.
  if (!onProgress) return new Uint8Array(await response.arrayBuffer())
  // The length of a compressed body says nothing about the bytes that come out of it.
  const isPlain = !response.headers.has('content-encoding')
  const total = isPlain ? Number(response.headers.get('content-length')) : 0
  let count = 0
  const counter = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      count += chunk.byteLength
      onProgress(count, total)
      controller.enqueue(chunk)
    },
  })
  const counted = new Response(response.body?.pipeThrough(counter) ?? null)
  return new Uint8Array(await counted.arrayBuffer())
}

function describeFailure(span: Span, error: unknown): void {
  span.setTag('exception.message', String(error))
  const isKnown = error instanceof ApiException || error instanceof RemoteException
  const isServiceFault = !isKnown || error.statusCode >= 500
  if (isServiceFault && !(error instanceof NotYetAvailableException)) span.fail(error)
}
