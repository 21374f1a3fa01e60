import { text } from '@quavella/qutils/codecs'
import { realtimeCalls } from '../contract/collaboration.ts'
import { ServiceApi } from '../ServiceApi.ts'

export class LiveCollaborationApi extends ServiceApi {
  /** The key with which the project's live messages are encrypted. It goes to nobody but the connection. */
  getKey(projectId: string): Promise<string> {
    return this.ask(realtimeCalls.key, { projectId }, text)
  }
}
