import { LoginRequiredException } from '@quavella/qapirequest/ApiException'
import { CanceledError } from '@quavella/qapirequest/RemoteException'
import { LogLevel } from '@quavella/qlogger/Log'
import { Logger } from '@quavella/qlogger/Logger'
import { ignored } from '@quavella/qutils/promises'
import type { Router } from '../../ui/router/Router.ts'
import type { DeviceService } from '../device/DeviceService.ts'
import type { BugClient } from './BugClient.ts'
import { describeFailure, describeMessage, type ErrorEvent } from './ErrorEvent.ts'
import type { SentryService } from './SentryService.ts'

/** What there is once the app has started. */
interface Dependencies {
  readonly bugClient: Pick<BugClient, 'reportBug1'>
  readonly router: Pick<Router, 'go'>
  readonly studioService: { readonly projectId?: string | undefined }
  readonly studioToggleService: { readonly isNativeStudio: boolean }
}

/** Of so many events the outside service gets one. Our own gets all. */
const sampling = 10
/** In milliseconds. An error that comes in every frame is told once in this time. */
const repeatDelay = 60_000

const log = new Logger('StudioApp')

/** Somebody gave up what they had asked for. Whoever did should have caught it, but nothing is broken. */
const isAbort = (error: unknown) =>
  error instanceof CanceledError || (error instanceof DOMException && error.name === 'AbortError')

/** Whose session has ended is led to the log-in, and hears why. */
const isToldElsewhere = (error: unknown) => error instanceof LoginRequiredException

/** The one way in which the app tells of errors: to the log, to the service and, when nobody caught one, to the user. */
export class ErrorReportingService {
  private readonly deviceService: DeviceService
  private readonly sentryService: SentryService
  private readonly startedAt = performance.now()
  private dependencies: Dependencies | undefined
  private isErrorShown = false
  private last = { text: '', time: 0 }

  constructor({
    deviceService,
    sentryService,
  }: { deviceService: DeviceService; sentryService: SentryService }) {
    this.deviceService = deviceService
    this.sentryService = sentryService
  }

  /** Learns from now on of every error that nobody catches. */
  setup(): void {
    addEventListener('error', (event) => {
      // The browser would write out the error with all that it holds, secrets too.
      event.preventDefault()
      // Only what the browser itself complains of, or a foreign script, comes without an error.
      if (event.error) this.takeUncaught(event.error)
    })
    addEventListener('unhandledrejection', (event) => {
      event.preventDefault()
      this.takeUncaught(event.reason)
    })
  }

  setupDependencies(dependencies: Dependencies): void {
    this.dependencies = dependencies
    // A new router shows nothing of what an earlier start has failed with.
    this.isErrorShown = false
  }

  /** For whoever offers a way back there. */
  get openProjectId(): string | undefined {
    return this.dependencies?.studioService.projectId
  }

  /** `message` says in a few words what failed. */
  readonly reportException = (error: unknown, message?: string): void => {
    log.error(message === undefined ? 'ErrorReportingService:' : `ErrorReportingService: ${message}`, error)
    this.capture(describeFailure('error', error, message))
  }

  /** For a part of a screen that failed and has another in its place. */
  readonly reportFailedBuild = (error: unknown): void => {
    log.error('A screen failed', error)
    this.capture(describeFailure('fatal', error))
  }

  reportMessage(message: string): void {
    log.info(`ErrorReportingService: ${message}`)
    this.capture(describeMessage(message))
  }

  /** A path that the user has come to. Without its query: that may hold a log-in. */
  addBreadcrumb(path: string): void {
    this.sentryService.addBreadcrumb(path)
  }

  /** The user leaves the page that tells of an error, so that the next one opens it again. */
  unexpectedErrorShown(): void {
    this.isErrorShown = false
  }

  private takeUncaught(error: unknown): void {
    log.log(LogLevel.info, 'Uncaught error', error)
    this.capture(describeFailure('fatal', error))
    if (!this.dependencies || this.isErrorShown || isAbort(error) || isToldElsewhere(error)) return
    this.isErrorShown = true
    void ignored(this.dependencies.router.go('/unexpected_error', { error }))
  }

  private capture(event: ErrorEvent): void {
    const time = performance.now()
    if (event.text === this.last.text && time < this.last.time + repeatDelay) return
    this.last = { text: event.text, time }
    if (event.level !== 'info') void ignored(this.reportToService(event))
    if (Math.random() * sampling >= 1) return
    const isNativeStudio = String(this.dependencies?.studioToggleService.isNativeStudio ?? 'unknown')
    this.sentryService.send({ ...event, tags: { ...event.tags, isNativeStudio } })
  }

  private async reportToService({ text }: ErrorEvent): Promise<void> {
    const uptime = Math.floor((performance.now() - this.startedAt) / 1000)
    const { appVersionForReporting: version } = this.deviceService
    const os = await this.deviceService.deviceInfo()
    await this.dependencies?.bugClient.reportBug1({ version, message: text, os, uptime })
  }
}
