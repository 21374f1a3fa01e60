import { Sequencer } from '@quavella/qutils/Sequencer'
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

/** Milliseconds after which a thread without work ends: the catalogues come soon after each other. */
const longestIdleness = 5000

/** Works on a thread of its own, so that no screen stands still. */
export class BackgroundJsonParser implements JsonParser {
  private readonly documents = new Sequencer()
  private worker: InstanceType<typeof Worker> | undefined
  private rest: ReturnType<typeof setTimeout> | undefined

  parse<Name extends keyof Catalogues>(
    json: Uint8Array<ArrayBuffer>,
    converter: Name,
  ): Promise<Catalogues[Name]> {
    return this.documents.run(() => {
      clearTimeout(this.rest)
      return this.read(json, converter).finally(() => {
        this.rest = setTimeout(() => this.end(), longestIdleness)
      })
    })
  }

  private read<Name extends keyof Catalogues>(
    json: Uint8Array<ArrayBuffer>,
    converter: Name,
  ): Promise<Catalogues[Name]> {
    this.worker ??= new Worker(new URL('./catalogueWorker.ts', import.meta.url), { type: 'module' })
    const { promise, resolve, reject } = Promise.withResolvers<Catalogues[Name]>()
    const lists: Record<string, unknown[]> = {}
    this.worker.onmessage = ({ data }) => {
      if ('error' in data) return reject(data.error)
      if ('isComplete' in data) return resolve(lists as never)
      lists[data.list] ??= []
      lists[data.list]?.push(...data.piece)
    }
    this.worker.onerror = ({ message }) => {
      this.end()
      reject(new Error(`The catalogue worker failed: ${message}`))
    }
    this.worker.postMessage({ json, converter }, [json.buffer])
    return promise
  }

  private end(): void {
    this.worker?.terminate()
    this.worker = undefined
  }
}
