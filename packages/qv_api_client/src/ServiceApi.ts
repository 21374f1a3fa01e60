/*
 * Turns typed descriptions of calls into HTTP requests. `toRequest` writes the fields with their
 * codecs and divides them between the path and the query or body; `send` passes the result to the
 * client, and `ask` builds on `send` to read a JSON answer through a codec. Subclasses supply the
 * calls.
 */
import type { HttpClient, RequestOptions } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import type { Codec, Codecs, ReadBy } from '@quavella/qutils/codecs'
import { type Call, placesIn } from './contract/call.ts'
import { pathTo } from './contract/pathTo.ts'

type OptionalIn<Fields extends Codecs> = {
  /**
   * Gives a field's own name if its codec may read undefined, else `never`, which vanishes from
   * the union that the index below collects.
   */
  [Name in keyof Fields]: undefined extends ReadBy<Fields[Name]> ? Name : never
}[keyof Fields]

/** The fields of a call, of which those that may be absent may be left out. */
export type Sent<Fields extends Codecs> = {
  readonly [Name in Exclude<keyof Fields, OptionalIn<Fields>>]: ReadBy<Fields[Name]>
} & { readonly [Name in OptionalIn<Fields>]?: ReadBy<Fields[Name]> }

/** Where a call goes and what it takes along. */
function toRequest({ method, path, sends, fields }: Call<Codecs, unknown>, values: Sent<Codecs>) {
  const places = placesIn(path)
  // An undefined field is left out before its codec sees it; null is still written.
  const written = Object.keys(fields)
    .filter((name) => values[name] !== undefined)
    .map((name) => [name, fields[name]?.write(values[name])] as [string, string])
  const url = Origins.web + pathTo(path, Object.fromEntries(written.filter(([name]) => places.has(name))))
  const others = written.filter(([name]) => !places.has(name))
  // Counts the declared fields, not the given ones: a call whose fields all stand in the path gets
  // neither query nor body. With one more declared but left out, an empty query or body is still
  // sent.
  if (places.size === Object.keys(fields).length) return { url, method }
  if (sends === 'query') return { url, method, queryParams: Object.fromEntries(others) }
  return { url, method, sendData: bodies[sends](others) }
}

const bodies = {
  json: (fields: [string, string][]) => JSON.stringify(Object.fromEntries(fields)),
  form: (fields: [string, string][]) => new URLSearchParams(fields),
  parts(fields: [string, string][]) {
    const form = new FormData()
    for (const [name, value] of fields) form.append(name, value)
    return form
  },
}

/** Some of the service's calls, made through one request client. */
export abstract class ServiceApi {
  protected readonly client: HttpClient

  constructor(client: HttpClient) {
    this.client = client
  }

  /** Options may replace what is sent. */
  protected send<Fields extends Codecs, Type extends 'text' | 'json' | 'bytes' = 'text'>(
    call: Call<Fields, unknown>,
    fields: Sent<Fields>,
    options: RequestOptions<Type> = {},
  ) {
    const { url, ...sent } = toRequest(call, fields)
    // The options are spread last, so a `sendData` or `queryParams` among them replaces the whole
    // one built here, without merging.
    return this.client.request(url, { ...sent, ...options })
  }

  /** Sends a call and reads its JSON answer. */
  protected async ask<Fields extends Codecs, Answer>(
    call: Call<Fields, unknown>,
    fields: Sent<Fields>,
    answer: Codec<Answer>,
    options: RequestOptions = {},
  ): Promise<Answer> {
    // `responseType` comes after the options, so they cannot change it and `read` gets parsed
    // JSON.
    const { data } = await this.send(call, fields, { ...options, responseType: 'json' })
    return answer.read(data)
  }
}
