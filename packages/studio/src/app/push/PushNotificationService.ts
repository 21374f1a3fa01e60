import { type StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'
import { dictionary, text } from '@quavella/qutils/codecs'
import { week } from '@quavella/qutils/durations'
import { Listeners } from '@quavella/qutils/Listeners'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { PushMessage } from '@quavella/qv_api_client/contract/appServices'
import type { Router } from '../../ui/router/Router.ts'
import type { DeviceService } from '../device/DeviceService.ts'
import type { ErrorReportingService } from '../error_reporting/ErrorReportingService.ts'
import { readReactNativeAsyncStorage } from '../navigation/previous_app/readReactNativeAsyncStorage.ts'
import type { QuavellaWebService } from '../navigation/QuavellaWebService.ts'
import { listenForMessages } from './listenForMessages.ts'
import type { PushNotificationClient } from './PushNotificationClient.ts'

interface Needs {
  readonly deviceService: Pick<DeviceService, 'isTablet'>
  readonly errorReportingService: Pick<ErrorReportingService, 'reportException'>
  readonly preferences: StorageApi<string>
  readonly pushNotificationClient: PushNotificationClient
  readonly quavellaWebService: Pick<QuavellaWebService, 'goToConversationInWeb'>
  readonly router: Pick<Router, 'go'>
}

const installationKey = new StorageKey('INSTALLATION_UUID')
const delayedKey = new StorageKey('PUSH_PERMISSION_DELAYED_ON')

const messageData = dictionary(text)
/** Where the service worker leaves what belongs to a notification that somebody has tapped. */
const pressedCache = '/pressed-notification'

/** Lets the device tell its user what happens while they look elsewhere. */
export class PushNotificationService {
  private readonly needs: Needs
  private readonly messages = new Listeners<PushMessage>()
  private stopListening = () => {}

  constructor(needs: Needs) {
    this.needs = needs
  }

  /** Calls back with each message that comes in, until the returned function is called. */
  readonly subscribe = (listener: (message: PushMessage) => void): (() => void) => this.messages.add(listener)

  /** From now on a tapped notification leads to its place; one that opened the app does so at once. */
  async setup(): Promise<void> {
    navigator.serviceWorker.addEventListener('message', this.openPressed)
    await this.openPressed()
  }

  async isNotificationPermissionAuthorized(): Promise<boolean> {
    return (await this.notificationStatus()) === 'granted'
  }

  /** `Notification.permission` would tell the same, but may halt the page for 100 ms while the app starts. */
  private async notificationStatus(): Promise<PermissionState> {
    // iPhones have them for apps on the home screen alone.
    if (!('Notification' in globalThis)) return 'denied'
    return (await navigator.permissions.query({ name: 'notifications' })).state
  }

  /** The browser asks the user, if nobody has answered yet. */
  requestPermission(): Promise<NotificationPermission> {
    return Notification.requestPermission()
  }

  /** Registers the device for the user who is signed in, if notifications are allowed. */
  async enable(): Promise<void> {
    const { deviceService, errorReportingService, pushNotificationClient } = this.needs
    try {
      if (!(await this.isNotificationPermissionAuthorized())) return
      const uuid = await this.getInstallationUuid()
      const deviceType = deviceService.isTablet ? 'tablet' : 'phone'
      await pushNotificationClient.createMobilePushSubscription1({ token: uuid, uuid, deviceType })
      this.stopListening()
      this.stopListening = listenForMessages(uuid, (message) => this.receive(message))
    } catch (error) {
      errorReportingService.reportException(error, 'Failed to enable push notifications')
    }
  }

  async disable(): Promise<void> {
    this.stopListening()
    await this.needs.pushNotificationClient.deleteMobilePushSubscription1(await this.getInstallationUuid())
  }

  /** Whether to ask the user for notifications. A browser that has been told no does not ask again. */
  async shouldShowPushPrimer(): Promise<boolean> {
    const delayedOn = await this.needs.preferences.read(delayedKey)
    const isDue = delayedOn === undefined || Date.now() - Date.parse(delayedOn) > week
    return isDue && (await this.notificationStatus()) === 'prompt'
  }

  async markPushPrimerDelayed(): Promise<void> {
    await this.needs.preferences.write(delayedKey, new Date().toISOString())
  }

  private async getInstallationUuid(): Promise<string> {
    const { preferences } = this.needs
    const known = await preferences.read(installationKey)
    if (known !== undefined) return known
    const uuid = (await readReactNativeAsyncStorage('InstallationUUID')) ?? createUuid()
    await preferences.write(installationKey, uuid)
    return uuid
  }

  private receive(message: PushMessage): void {
    this.messages.call(message)
    void this.show(message)
  }

  private async show({ id, notification, data }: PushMessage): Promise<void> {
    if (!notification) return
    const { title, body } = notification
    const icon = `${import.meta.env.BASE_URL}icons/icon-192.png`
    const registration = await navigator.serviceWorker.getRegistration()
    await registration?.showNotification(title, { body, icon, data, tag: id })
  }

  private readonly openPressed = async (): Promise<void> => {
    const pressed = await caches.match(pressedCache, { cacheName: pressedCache })
    if (!pressed) return
    await caches.delete(pressedCache)
    const { conversationId, inviteId, projectId, userId } = messageData.read(await pressed.json())
    if (conversationId !== undefined) {
      await this.needs.quavellaWebService.goToConversationInWeb(conversationId)
    } else if (inviteId !== undefined && projectId !== undefined && userId === undefined) {
      await this.needs.router.go('/invites')
    }
  }
}
