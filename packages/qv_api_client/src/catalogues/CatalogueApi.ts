import type { HttpClient, RequestOptions } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { ServiceApi } from '../ServiceApi.ts'
import type { Catalogues, JsonParser } from './JsonParser.ts'

/** Calls whose answers may be too large to be read where the screens are drawn. */
export abstract class CatalogueApi extends ServiceApi {
  private readonly parser: JsonParser

  constructor(client: HttpClient, parser: JsonParser) {
    super(client)
    this.parser = parser
  }

  protected async getCatalogue<Name extends keyof Catalogues>(
    path: string,
    converter: Name,
    options: RequestOptions,
  ): Promise<Catalogues[Name]> {
    const { data } = await this.client.request(Origins.web + path, options)
    return this.parser.parse(data, converter)
  }
}
