import { Listeners } from '@quavella/qutils/Listeners'
import type { TutorialStep } from './TutorialStep.ts'

/** In milliseconds. */
const retryInterval = 32
const longestSearch = 2000

/** Where a control is on screen; undefined while it is not laid out. */
export function measureTarget({ target }: TutorialStep): DOMRect | undefined {
  const element = target.current
  return element?.isConnected && element.getClientRects().length > 0
    ? element.getBoundingClientRect()
    : undefined
}

/** Shows one step at a time, as soon as its target is on screen. A `TutorialOverlay` draws it. */
export class TutorialOverlayEngine {
  private readonly changes = new Listeners()
  private current: TutorialStep | undefined
  private shown: TutorialStep | undefined
  private retry: ReturnType<typeof setTimeout> | undefined

  // Arrow functions, since React calls both by themselves.
  readonly subscribe = (listener: () => void): (() => void) => this.changes.add(listener)
  readonly read = (): TutorialStep | undefined => this.shown

  /** Replaces the step that is shown. Gives up silently when the target does not appear within two seconds. */
  show(step: TutorialStep): void {
    this.dismiss()
    this.current = step
    this.seek(step, 0)
  }

  dismiss(): void {
    clearTimeout(this.retry)
    const dismissed = this.current
    this.current = undefined
    this.present(undefined)
    dismissed?.onDismiss?.()
  }

  private seek(step: TutorialStep, elapsed: number): void {
    if (measureTarget(step)) this.present(step)
    else if (elapsed < longestSearch) {
      this.retry = setTimeout(() => this.seek(step, elapsed + retryInterval), retryInterval)
    } else this.current = undefined
  }

  private present(step: TutorialStep | undefined): void {
    if (step === this.shown) return
    this.shown = step
    this.changes.call()
  }
}
