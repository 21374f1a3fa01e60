/*
 * Tells the service about devices that want push messages, and asks it how much is unread. Both
 * clients leave the transport to `ServiceApi`; the answer about unread conversations is also
 * decoded here.
 */
import { integer, type MembersOf, record } from '@quavella/qutils/codecs'
import { appServiceCalls, type ConversationStatus } from '@quavella/qv_api_client/contract/appServices'
import { type Sent, ServiceApi } from '@quavella/qv_api_client/ServiceApi'

/**
 * `satisfies` lets the compiler object when this codec and the contract name different members.
 */
const conversationStatus = record({ numUnread: integer } satisfies MembersOf<ConversationStatus>)

type Device = Omit<Sent<typeof appServiceCalls.createPushSubscription.fields>, 'os'>

/** Tells the service which devices want its messages. */
export class PushNotificationClient extends ServiceApi {
  /**
   * `os` comes after the spread and is the same for each device, which is why `Device` leaves it
   * out.
   */
  async createMobilePushSubscription1(device: Device): Promise<void> {
    await this.send(appServiceCalls.createPushSubscription, { ...device, os: 'android' })
  }

  async deleteMobilePushSubscription1(uuid: string): Promise<void> {
    await this.send(appServiceCalls.deletePushSubscription, { uuid })
  }
}

export class ConversationClient extends ServiceApi {
  /** How many conversations the user has not read to their end. */
  async getStatus1(): Promise<ConversationStatus> {
    return this.ask(appServiceCalls.conversationStatus, {}, conversationStatus, { idempotent: true })
  }
}
