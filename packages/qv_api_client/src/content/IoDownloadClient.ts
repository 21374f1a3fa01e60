import type { HttpClient, RequestOptions } from '@quavella/qapirequest/HttpClient'
import { NoRetry } from '@quavella/qapirequest/Retry'

/** The file is empty. */
export class FileDownloadException extends Error {
  override readonly name = 'FileDownloadException'
}

/**
 * In milliseconds without a byte. Browsers have few connections, and a file that hangs takes one from all others. The
 * next time it gets longer: perhaps only the service is slow.
 */
const [firstPatience, longestPatience] = [8000, 60_000]

/** Fetches a file with one request: whoever wants it decides whether it is tried again. */
export class IoDownloadClient {
  private readonly client: HttpClient
  /** By the address, for files that have hung. */
  private readonly timeouts = new Map<string, number>()

  constructor(client: HttpClient) {
    this.client = client
  }

  /** Has the service make a file that may soon be wanted. Nothing of it is sent. */
  async prepare(url: string, cancelToken?: AbortSignal): Promise<void> {
    const timeout = longestPatience
    await this.client.request(url, { method: 'HEAD', cancelToken, retry: new NoRetry(), timeout })
  }

  /** Fetches what the service may have to make first. */
  downloadMade<Type extends 'text' | 'bytes'>(responseType: Type, url: string, cancelToken?: AbortSignal) {
    return this.fetch(responseType, url, { cancelToken, timeout: longestPatience })
  }

  async download<Type extends 'text' | 'bytes'>(
    responseType: Type,
    url: string,
    options: Pick<RequestOptions, 'headers' | 'cancelToken'> = {},
  ) {
    const [address = url] = url.split('?')
    const timeout = this.timeouts.get(address) ?? firstPatience
    const start = performance.now()
    try {
      const data = await this.fetch(responseType, url, { ...options, timeout })
      this.timeouts.delete(address)
      return data
    } catch (error) {
      const hasHung = performance.now() - start >= timeout
      if (hasHung) this.timeouts.set(address, Math.min(2 * timeout, longestPatience))
      throw error
    }
  }

  private async fetch<Type extends 'text' | 'bytes'>(
    responseType: Type,
    url: string,
    options: Pick<RequestOptions, 'headers' | 'cancelToken' | 'timeout'>,
  ) {
    const { data } = await this.client.request(url, { ...options, responseType, retry: new NoRetry() })
    if (data.length === 0) {
      throw new FileDownloadException(`Failed to download ${url}: response contained no data`)
    }
    return data
  }
}
