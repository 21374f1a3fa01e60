import type { ErrorReportingService } from '../error_reporting/ErrorReportingService.ts'
import type { ConversationClient } from './PushNotificationClient.ts'
import type { PushNotificationService } from './PushNotificationService.ts'

interface Needs {
  readonly conversationClient: Pick<ConversationClient, 'getStatus1'>
  readonly errorReportingService: Pick<ErrorReportingService, 'reportException'>
  readonly pushNotificationService: Pick<
    PushNotificationService,
    'isNotificationPermissionAuthorized' | 'subscribe'
  >
}

/** Shows on the app's icon how many conversations are unread, where the browser can. */
export class AppIconBadgeService {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
    needs.pushNotificationService.subscribe(() => void this.update())
  }

  async update(): Promise<void> {
    try {
      if (!(await this.canShow())) return
      const { numUnread } = await this.needs.conversationClient.getStatus1()
      // 0 would show a badge without a number.
      await (numUnread < 1 ? navigator.clearAppBadge() : navigator.setAppBadge(numUnread))
    } catch (error) {
      this.needs.errorReportingService.reportException(error, 'Failed to update app icon badge count')
    }
  }

  async reset(): Promise<void> {
    if (await this.canShow()) await navigator.clearAppBadge()
  }

  /** Phones may mark the icon by themselves, and their browsers then offer no badge. */
  private async canShow(): Promise<boolean> {
    return (
      'setAppBadge' in navigator && this.needs.pushNotificationService.isNotificationPermissionAuthorized()
    )
  }
}
