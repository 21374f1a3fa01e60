import type { Command } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { ThrottledTrailing } from '../../../ui/throttle/ThrottledTrailing.ts'
import type { SheetTool } from './SheetTools.ts'

interface Edit<Value> {
  readonly original: Value
  readonly edit: (value: Value) => Command
  /** Shows again what was there before; without it nothing of the edit shows until it is made. */
  readonly reset?: Command
  readonly undoName?: (value: Value) => string
}

/** Milliseconds between two values that reach the store, and the sound, while a wheel turns. */
const previewInterval = 50

/** Sets one value of the selected region or track, which shows and sounds while the user still chooses it. */
export class ValueTool<Value> implements SheetTool {
  private readonly store: BaseStore
  private readonly edit: Edit<Value>
  private readonly previews: ThrottledTrailing<Value>
  private value: Value

  constructor(store: BaseStore, edit: Edit<Value>) {
    this.store = store
    this.edit = edit
    this.value = edit.original
    this.previews = new ThrottledTrailing(previewInterval, (value) => void store.perform(edit.edit(value)))
  }

  change(value: Value): void {
    this.value = value
    if (this.edit.reset) this.previews.update(value)
  }

  async commit(): Promise<void> {
    this.previews.dispose()
    const { edit, original, undoName } = this.edit
    if (this.value === original) return this.cancel()
    await this.store.perform(edit(this.value), 'persist', undoName?.(this.value))
  }

  async cancel(): Promise<void> {
    this.previews.dispose()
    if (this.edit.reset) await this.store.perform(this.edit.reset)
  }
}
