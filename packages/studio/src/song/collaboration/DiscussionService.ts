import { NoRetry } from '@quavella/qapirequest/Retry'
import { list, type MembersOf, optional, record, text } from '@quavella/qutils/codecs'
import {
  collaborationCalls,
  projectIdHeader,
  type Thread,
} from '@quavella/qv_api_client/contract/collaboration'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'

const threads = list(record({ anchor: optional(text) } satisfies MembersOf<Thread>))

/** In milliseconds. Who opens a song is not kept waiting for what others wrote about it. */
const threadsTimeout = 3000

/** What people write to each other about a project; this app doesn't show it. */
export class DiscussionService extends ServiceApi {
  async projectHasRegionDiscussions(projectId: string): Promise<boolean> {
    const headers = { [projectIdHeader]: projectId }
    const found = await this.ask(collaborationCalls.threads, {}, threads, {
      headers,
      retry: new NoRetry(),
      timeout: threadsTimeout,
    })
    return found.some(({ anchor }) => anchor?.includes('region'))
  }
}
