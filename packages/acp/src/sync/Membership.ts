import { accountCalls } from '@quavella/qv_api_client/contract/account'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'
import { user1 } from '@quavella/qv_api_client/users/User1'
import { judgeRefusal, type Verdict } from './judgeRefusal.ts'

/** Finds out whether a user is still in a project. They may have left it on another device. */
export class Membership extends ServiceApi {
  /** What a refusal means for edits of the project. Most say nothing of it, so the project itself is asked for. */
  async judge(refusal: unknown, projectId: string, userId: number | undefined): Promise<Verdict> {
    const verdict = judgeRefusal(refusal)
    if (verdict !== 'denied') return verdict
    const project = this.send(projectCalls.project, { id: projectId, view: 'my' })
    const answer = await project.then(() => 'later' as const, judgeRefusal)
    // It may be closed to somebody else, who has logged in on this device since.
    return answer === 'denied' ? ((await this.isSignedIn(userId)) ? 'gone' : 'later') : answer
  }

  private async isSignedIn(userId: number | undefined): Promise<boolean> {
    const user = await this.ask(accountCalls.me, {}, user1).catch(() => undefined)
    return user?.id !== undefined && user.id === userId
  }
}
