import type { Catalogues, JsonParser } from './JsonParser.ts'

/** Browsers have it, in windows and in workers. */
declare const Worker: new (
  url: URL,
  options: { type: 'module' },
) => {
  onmessage: (event: { data: { result: unknown } | { error: unknown } }) => void
  onerror: (event: { message: string }) => void
  postMessage(message: ParseRequest): void
  terminate(): void
}

export interface ParseRequest {
  readonly json: string
  readonly converter: keyof Catalogues
}

/** Works on a thread of its own for each document, so that no screen stands still. */
export class BackgroundJsonParser implements JsonParser {
  parse<Name extends keyof Catalogues>(json: string, converter: Name): Promise<Catalogues[Name]> {
    const worker = new Worker(new URL('./catalogueWorker.ts', import.meta.url), { type: 'module' })
    const { promise, resolve, reject } = Promise.withResolvers<Catalogues[Name]>()
    worker.onmessage = ({ data }) =>
      'error' in data ? reject(data.error) : resolve(data.result as Catalogues[Name])
    worker.onerror = ({ message }) => reject(new Error(`The catalogue worker failed: ${message}`))
    worker.postMessage({ json, converter })
    return promise.finally(() => worker.terminate())
  }
}
