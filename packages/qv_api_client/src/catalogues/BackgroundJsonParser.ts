import type { Catalogues, JsonParser } from './JsonParser.ts'

/** Browsers have it, in windows and in workers. */
declare const Worker: new (
  url: URL,
  options: { type: 'module' },
) => {
  onmessage: (event: { data: ParseAnswer }) => void
  onerror: (event: { message: string }) => void
  postMessage(message: ParseRequest, transfer: readonly ArrayBuffer[]): void
  terminate(): void
}

export interface ParseRequest {
  readonly json: Uint8Array<ArrayBuffer>
  readonly converter: keyof Catalogues
}

/** The lists of a catalogue come in pieces: to take in a long one at once would hold up the page. */
export type ParseAnswer =
  | { readonly list: string; readonly piece: readonly unknown[] }
  | { readonly isComplete: true }
  | { readonly error: unknown }

/** Works on a thread of its own for each document, so that no screen stands still. */
export class BackgroundJsonParser implements JsonParser {
  parse<Name extends keyof Catalogues>(
    json: Uint8Array<ArrayBuffer>,
    converter: Name,
  ): Promise<Catalogues[Name]> {
    const worker = new Worker(new URL('./catalogueWorker.ts', import.meta.url), { type: 'module' })
    const { promise, resolve, reject } = Promise.withResolvers<Catalogues[Name]>()
    const lists: Record<string, unknown[]> = {}
    worker.onmessage = ({ data }) => {
      if ('error' in data) return reject(data.error)
      if ('isComplete' in data) return resolve(lists as never)
      lists[data.list] ??= []
      lists[data.list]?.push(...data.piece)
    }
    worker.onerror = ({ message }) => reject(new Error(`The catalogue worker failed: ${message}`))
    worker.postMessage({ json, converter }, [json.buffer])
    return promise.finally(() => worker.terminate())
  }
}
