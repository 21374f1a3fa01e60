import { Listeners } from '@quavella/qutils/Listeners'
import type { ReactNode } from 'react'
import type { ThemeSet } from '../themes/tamaroTokens.ts'

interface SnackBar {
  readonly content: ReactNode
  /** In pixels above the bottom of the screen. */
  readonly bottomMargin: number
  /** How long it stays, in milliseconds. */
  readonly duration: number
  /** The colours of a message that stands out. */
  readonly themeSet?: ThemeSet | undefined
}

export interface ShownSnackBar extends SnackBar {
  readonly id: number
}

/** Holds the one snack bar on screen. */
export class SnackBarMessenger {
  private readonly changes = new Listeners()
  private hosts = 0
  private lastId = 0
  private current: ShownSnackBar | undefined

  /** Whether a host is there to draw snack bars. */
  get isMounted(): boolean {
    return this.hosts > 0
  }

  // Arrow functions, since these are handed on as callbacks.
  readonly subscribe = (listener: () => void): (() => void) => {
    this.hosts++
    const stop = this.changes.add(listener)
    return () => {
      this.hosts--
      stop()
    }
  }

  readonly read = (): ShownSnackBar | undefined => this.current

  /** Replaces the one on screen. Answers how to hide it, which does nothing to a later one. */
  show(snackBar: SnackBar): () => void {
    const id = ++this.lastId
    this.current = { ...snackBar, id }
    this.changes.call()
    return () => {
      if (this.current?.id === id) this.hide()
    }
  }

  readonly hide = (): void => {
    this.current = undefined
    this.changes.call()
  }
}
