/*
 * Asks the service who is signed in, and turns the refusal of an anonymous caller into undefined.
 */
import { ApiException } from '@quavella/qapirequest/ApiException'
import { accountCalls } from '@quavella/qv_api_client/contract/account'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'
import { type User1, user1 } from '@quavella/qv_api_client/users/User1'

/** What the service says about users. */
export class UserClient extends ServiceApi {
  /** None when nobody is signed in. */
  async getMe1(): Promise<User1 | undefined> {
    try {
      // The `await` is needed: without it a rejected request would bypass the catch below.
      return await this.ask(accountCalls.me, {}, user1, { idempotent: true })
    } catch (error) {
      // Only 401 means signed out. Other failures, such as a 500, are passed on, so that an outage
      // is not taken for a missing user.
      if (error instanceof ApiException && error.statusCode === 401) return undefined
      throw error
    }
  }
}
