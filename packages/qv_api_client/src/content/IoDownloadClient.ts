import type { HttpClient, RequestOptions } from '@quavella/qapirequest/HttpClient'
import { NoRetry } from '@quavella/qapirequest/Retry'

/** The file is empty. */
export class FileDownloadException extends Error {
  override readonly name = 'FileDownloadException'
}

/** Fetches a file with one request: whoever wants it decides whether it is tried again. */
export class IoDownloadClient {
  private readonly client: HttpClient

  constructor(client: HttpClient) {
    this.client = client
  }

  /** Has the service make a file that may soon be wanted. Nothing of it is sent. */
  async prepare(url: string, cancelToken?: AbortSignal): Promise<void> {
    await this.client.request(url, { method: 'HEAD', cancelToken, retry: new NoRetry(), timeout: 60_000 })
  }

  async download<Type extends 'text' | 'bytes'>(
    responseType: Type,
    url: string,
    options: Pick<RequestOptions, 'headers' | 'cancelToken'> = {},
  ) {
    // One that hangs would keep others waiting.
    const sent = { ...options, responseType, retry: new NoRetry(), timeout: 60_000 }
    const { data } = await this.client.request(url, sent)
    if (data.length === 0) {
      throw new FileDownloadException(`Failed to download ${url}: response contained no data`)
    }
    return data
  }
}
