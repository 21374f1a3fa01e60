import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { record, text } from '@quavella/qutils/codecs'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'

const download = record({ url: text })

/** The name that the address carries for whoever saves the file. */
function nameIn(url: string, format: string): string {
  const disposition = new URL(url).searchParams.get('response-content-disposition') ?? `download.${format}`
  return decodeURIComponent((disposition.split("UTF-8''").at(-1) as string).replaceAll('+', ' '))
}

/** A project's mix as the service has it, under the name of the song. */
export async function downloadMix(client: HttpClient, format: string, projectId: string): Promise<File> {
  const address = Origins.web + pathTo('/download2/:projectId/', { projectId })
  const { data } = await client.request(address, { queryParams: { format }, responseType: 'json' })
  const { url } = download.read(data)
  const file = await client.request(url, { responseType: 'bytes' })
  const type = file.headers.get('content-type') ?? ''
  return new File([file.data], nameIn(url, format), { type })
}
