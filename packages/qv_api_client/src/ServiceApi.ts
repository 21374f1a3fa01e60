import type { HttpClient, RequestOptions } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import type { Codec } from '@quavella/qutils/codecs'

/** Some of the service's calls, made through one request client. */
export abstract class ServiceApi {
  protected readonly client: HttpClient

  constructor(client: HttpClient) {
    this.client = client
  }

  /** Sends a request to the service and reads its JSON answer. */
  protected async ask<Answer>(
    path: string,
    answer: Codec<Answer>,
    options: RequestOptions = {},
  ): Promise<Answer> {
    const { data } = await this.client.request(Origins.web + path, { ...options, responseType: 'json' })
    return answer.read(data)
  }
}
