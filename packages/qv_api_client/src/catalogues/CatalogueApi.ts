/*
 * Sends a catalogue call through the inherited `send`, takes the answer as raw bytes and hands
 * them to the injected parser, which reads them with the converter of the given name.
 */
import type { HttpClient, RequestOptions } from '@quavella/qapirequest/HttpClient'
import type { Codecs } from '@quavella/qutils/codecs'
import type { Call } from '../contract/call.ts'
import { type Sent, ServiceApi } from '../ServiceApi.ts'
import type { Catalogues, JsonParser } from './JsonParser.ts'

/** Calls whose answers may be too large to be read where the screens are drawn. */
export abstract class CatalogueApi extends ServiceApi {
  private readonly parser: JsonParser

  constructor(client: HttpClient, parser: JsonParser) {
    super(client)
    this.parser = parser
  }

  protected async getCatalogue<Fields extends Codecs, Name extends keyof Catalogues>(
    call: Call<Fields, unknown>,
    fields: Sent<Fields>,
    converter: Name,
    options: Omit<RequestOptions, 'responseType'>,
  ): Promise<Catalogues[Name]> {
    // `responseType` is set last so that no option can replace it: the parser decodes the bytes
    // itself.
    const { data } = await this.send(call, fields, { ...options, responseType: 'bytes' })
    return this.parser.parse(data, converter)
  }
}
