import { Logger } from '@quavella/qlogger/Logger'
import type { ReactNode } from 'react'
import { t } from '../../i18n/strings.ts'
import { AsyncTextButton } from '../controls/AsyncTextButton.tsx'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { ThemeSet } from '../themes/tamaroTokens.ts'
import styles from './SnackBarHost.module.css'
import type { SnackBarMessenger } from './SnackBarMessenger.ts'

/** What snack bars need of the studio. */
export interface SnackBarStudio {
  /** The open editors, the top one first. */
  readonly studioEditors: readonly { readonly footerHeight: number }[]
  /** Undoes the last edit. Answers what to say of it; nothing when there was none. */
  undo(): Promise<string | undefined>
}

interface ErrorReports {
  reportException(error: unknown, message: string): void
  reportMessage(message: string): void
}

interface SnackBarOptions {
  /** In pixels. Without it the bar stays clear of what the studio shows at its bottom. */
  bottomMargin?: number
  /** In milliseconds. */
  duration?: number
  leading?: ReactNode
  trailing?: ReactNode
  /** The colours of a message that stands out. */
  themeSet?: ThemeSet
}

const log = new Logger('StudioApp')
const undoDuration = 4000
/** Seven days. */
const longestDuration = 604_800_000

/** The one way to show a short message at the bottom of the screen. A new one replaces the one before. */
export class SnackBarService {
  private readonly getStudio: () => Promise<SnackBarStudio>
  private readonly errors: ErrorReports
  private readonly messenger: SnackBarMessenger

  constructor(getStudio: () => Promise<SnackBarStudio>, errors: ErrorReports, messenger: SnackBarMessenger) {
    this.getStudio = getStudio
    this.errors = errors
    this.messenger = messenger
  }

  /** Answers how to hide it before its time. */
  async showSnackBar(message: string, options: SnackBarOptions = {}): Promise<() => void> {
    const { duration = 1500, leading, trailing, themeSet } = options
    const bottomMargin = options.bottomMargin ?? (await this.findMargin())
    if (!this.canShow('snackbar', message)) return () => {}
    const content = (
      <div className={styles.row}>
        {leading}
        <span className={styles.message}>{message}</span>
        {trailing}
      </div>
    )
    return this.messenger.show({ content, bottomMargin, duration, themeSet })
  }

  /** Stays until the function that this answers is called, or another one comes. */
  showLastingSnackBar(message: string, options: Omit<SnackBarOptions, 'duration'> = {}): Promise<() => void> {
    return this.showSnackBar(message, { ...options, duration: longestDuration })
  }

  /** Offers to undo the last edit. */
  async showSnackBarWithUndo(message: string): Promise<void> {
    const studio = await this.getStudio()
    if (!this.canShow('undoable snackbar', message)) return
    const content = (
      <div className={styles.row}>
        <span className={styles.line}>{message}</span>
        <AsyncTextButton data-testid="snackbar-undo" onPress={() => this.undo(studio)}>
          <span className={styles.undo}>
            <TamaroIcon icon="undo" width={12} token="textPrimary" />
            {t.common.undo}
          </span>
        </AsyncTextButton>
      </div>
    )
    this.messenger.show({ content, bottomMargin: bottomMarginOf(studio), duration: undoDuration })
  }

  showSnackBarAndReportError(message: string, error: unknown): void {
    this.errors.reportException(error, message)
    void this.showSnackBar(message, { duration: 3000, bottomMargin: 12 })
  }

  /** An arrow function, so that it can be handed on as a callback. */
  readonly hideCurrentSnackBar = (): void => this.messenger.hide()

  /** A message may be that there is no network, from which the studio's code would still have to come. */
  private findMargin(): Promise<number> {
    return this.getStudio().then(bottomMarginOf, () => bottomMarginOf({ studioEditors: [] }))
  }

  private async undo(studio: SnackBarStudio): Promise<void> {
    const message = await studio.undo()
    if (message === undefined) return
    this.messenger.hide()
    await this.showSnackBar(message)
  }

  private canShow(kind: string, message: string): boolean {
    if (this.messenger.isMounted) return true
    const report = `Cannot show ${kind} message ${message} without resolvable Scaffold.`
    this.errors.reportMessage(report)
    log.warn(report)
    return false
  }
}

/** The editor that was opened first lies at the bottom and decides. */
function bottomMarginOf({ studioEditors }: Pick<SnackBarStudio, 'studioEditors'>): number {
  const first = studioEditors.at(-1)
  return first ? first.footerHeight + 8 : 136
}
