import { record, text } from '@quavella/qutils/codecs'
import { type MixFormat, mixCalls } from '@quavella/qv_api_client/contract/journal'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'

const mixDownload = record({ url: text })

/** The name that the address carries for whoever saves the file; no part of it may lead to another folder. */
function nameIn(url: string, format: string): string {
  const disposition = new URL(url).searchParams.get('response-content-disposition') ?? ''
  const encoded = disposition.split("UTF-8''").at(-1) as string
  const path = decodeURIComponent(encoded.replaceAll('+', ' '))
  const name = (path.split(/[/\\]/).at(-1) as string).replace(/\p{Cc}/gu, '')
  return ['', '.', '..'].includes(name) ? `download.${format}` : name
}

/** The mixes that the service makes of projects. */
export class StreamClient extends ServiceApi {
  /** Where to listen to the mix. */
  async download2(format: MixFormat, projectId: string): Promise<string> {
    const { url } = await this.ask(mixCalls.download, { format, projectId }, mixDownload, {
      idempotent: true,
    })
    return url
  }

  /** The mix under the name of the song. */
  async downloadMix(format: MixFormat, projectId: string, cancelToken?: AbortSignal): Promise<File> {
    const url = await this.download2(format, projectId)
    const { data, headers } = await this.client.request(url, { responseType: 'bytes', cancelToken })
    return new File([data], nameIn(url, format), { type: headers.get('content-type') ?? '' })
  }

  /** Has a mix made again of which the files have been removed. */
  async triggerMix(id: string): Promise<void> {
    await this.send(mixCalls.trigger, { id })
  }
}
