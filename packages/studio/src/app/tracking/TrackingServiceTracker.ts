/*
 * Passes what the platform reports on to two app services and keeps nothing itself. An event goes
 * to the tracking service under its category, with the action and the data beside it; a warning
 * goes to error reporting as one line of text, with its attributes appended as JSON.
 */
import type { Tracker } from '@quavella/acp/resources/TrackingHelper'
import type { ErrorReportingService } from '../error_reporting/ErrorReportingService.ts'
import type { TrackingService } from './TrackingService.ts'

/** Lets the platform below the app tell what it does in the same way. */
export class TrackingServiceTracker implements Tracker {
  private readonly trackingService: Pick<TrackingService, 'logEvent'>
  private readonly errorReportingService: Pick<ErrorReportingService, 'reportMessage'>

  constructor(needs: {
    trackingService: Pick<TrackingService, 'logEvent'>
    errorReportingService: Pick<ErrorReportingService, 'reportMessage'>
  }) {
    this.trackingService = needs.trackingService
    this.errorReportingService = needs.errorReportingService
  }

  event(category: string, action: string, data: Readonly<Record<string, string | number>>): void {
    // The data travels as one string, so its keys can't clash with action: { bars: 4 } is logged
    // as the text {"bars":4}.
    this.trackingService.logEvent(category, { action, data: JSON.stringify(data) })
  }

  warning(message: string, attributes: Readonly<Record<string, string>>): void {
    this.errorReportingService.reportMessage(`${message} ${JSON.stringify(attributes)}`)
  }
}
