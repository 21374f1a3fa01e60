import { text } from '@quavella/qutils/codecs'
import { realtimePaths } from '../contract/collaboration.ts'
import { pathTo } from '../contract/pathTo.ts'
import { ServiceApi } from '../ServiceApi.ts'

export class LiveCollaborationApi extends ServiceApi {
  /** The key with which the project's live messages are encrypted. It goes to nobody but the connection. */
  getKey(projectId: string): Promise<string> {
    return this.ask(pathTo(realtimePaths.key, { projectId }), text)
  }
}
