import { freshStock, type Stock, type Table } from '../dsp/Stock.ts'
import type { ControlValues } from './Effect.ts'
import type { Supplier } from './Supplier.ts'
import { type EffectOrder, type EffectParts, roundUp } from './Workshop.ts'

type Take = (stock: Stock) => void

/** Orders from a `Workshop` in another thread, or makes everything here as long as there is none. */
export class DistantWorkshop implements Supplier {
  private send: ((order: EffectOrder) => void) | undefined
  private readonly waiting = new Map<number, Take>()
  private readonly tables = new Map<string, Table>()
  private lastOrder = 0

  /** Without a way to send, what was ordered before is made here too. */
  connect(send: ((order: EffectOrder) => void) | undefined): void {
    this.send = send
    if (send) return
    for (const take of this.waiting.values()) take(freshStock)
    this.waiting.clear()
  }

  order(effect: string, values: ControlValues, take: Take): void {
    if (!this.send) {
      take(freshStock)
      return
    }
    const order = ++this.lastOrder
    this.waiting.set(order, take)
    this.send({ order, effect, values })
  }

  /** Call it between blocks. */
  receive({ order, memory, tables }: EffectParts): void {
    for (const [name, table] of tables) this.tables.set(name, table)
    const take = this.waiting.get(order)
    this.waiting.delete(order)
    take?.(this.unpack(memory))
  }

  private unpack(memory: Float32Array): Stock {
    let at = 0
    return {
      memory(length) {
        const piece = memory.subarray(at, at + length)
        at += roundUp(length)
        return piece.length === length ? piece : freshStock.memory(length)
      },
      table: <Kind extends Table>(name: string, make: () => Kind) =>
        (this.tables.get(name) as Kind | undefined) ?? freshStock.table(name, make),
    }
  }
}
