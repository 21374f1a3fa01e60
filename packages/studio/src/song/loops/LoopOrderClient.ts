import { list, record, text } from '@quavella/qutils/codecs'
import { loopCalls } from '@quavella/qv_api_client/contract/catalogue'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'

const loopOrder = record({ loopOrder: list(text) })

/** Knows the order in which loops are best browsed. */
export class LoopOrderClient extends ServiceApi {
  /** Places by loop id, from 0. */
  async list(): Promise<ReadonlyMap<string, number>> {
    const fields = { sorting_name: '0_to_3_adds_v1' } as const
    const { loopOrder: ids } = await this.ask(loopCalls.order, fields, loopOrder, { idempotent: true })
    return new Map(ids.map((id, place) => [id, place]))
  }
}
