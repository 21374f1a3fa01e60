import { freshStock, type Stock } from '../dsp/Stock.ts'
import type { ControlValues } from './Effect.ts'

/** Gets ready what effects are made of. */
export interface Supplier {
  /** Calls `take` at once or later, never while a block is rendered. */
  order(effect: string, values: ControlValues, take: (stock: Stock) => void): void
}

/** For engines that nobody listens to: they have the time. */
export const atOnce: Supplier = {
  order: (_effect, _values, take) => take(freshStock),
}
