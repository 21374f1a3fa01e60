/*
 * Asks the loop service which loops go with the given ones and returns their ids in the order of
 * the answer.
 */
import { list, record, text } from '@quavella/qutils/codecs'
import { loopCalls } from '@quavella/qv_api_client/contract/catalogue'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'

const recommendations = record({ loopIds: list(text) })

export class LoopRecommendationClient extends ServiceApi {
  /** The ids of loops that go with these, the best first. */
  async getRecommendations1(loopIds: readonly string[]): Promise<readonly string[]> {
    // The ids travel as one text: ['a', 'b'] becomes 'a,b'.
    const fields = { loopIds: loopIds.join(), count: 100 }
    const answer = await this.ask(loopCalls.recommendations, fields, recommendations, { idempotent: true })
    return answer.loopIds
  }
}
