import type { HttpClient, RequestOptions } from '@quavella/qapirequest/HttpClient'
import { CanceledError } from '@quavella/qapirequest/RemoteException'
import { ForeverRetry } from '@quavella/qapirequest/Retry'
import { uploadBlob } from '@quavella/qapirequest/uploadBlob'
import { TaskOrchestrator } from '@quavella/qutils/TaskOrchestrator'
import { createUuid } from '@quavella/qutils/uuidfunctions'

/** Stores files that a project's content is then made of. */
export class GStorageUploadClient {
  private readonly client: HttpClient
  /** Browsers have six connections: edits and notes must not wait until whole recordings have gone. */
  private readonly uploads = new TaskOrchestrator(2)

  constructor(client: HttpClient) {
    this.client = client
  }

  /** Gives the storage location, "gs://…". An upload that breaks off goes on where it was. */
  async upload(
    name: string,
    file: Blob,
    { cancelToken, onProgress }: Pick<RequestOptions, 'cancelToken' | 'onProgress'> = {},
  ): Promise<string> {
    const options = { cancelToken, onProgress, retry: new ForeverRetry() }
    const run = () => {
      if (cancelToken?.aborted) throw new CanceledError()
      return uploadBlob(this.client, name, file, options)
    }
    return (await this.uploads.run({ id: createUuid(), run })) as string
  }
}
