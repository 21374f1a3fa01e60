import { freshStock, type Stock, type Table } from '../dsp/Stock.ts'
import type { ControlValues } from '../effects/Effect.ts'
import { giveBack, type NetworkPlace, takeNetwork } from '../kernels/networks.ts'
import type { MadeEffect } from './MadeEffect.ts'

/*
 * How effects come into a song that plays, although to make one takes longer than a block of sound:
 *
 * 1. An insert orders stock for its effect from the `Supplier`.
 * 2. The `WorkshopSupplier` sends the order to another thread. The `Workshop` there builds the effect once to see which
 *    memory and tables it takes, and sends them back.
 * 3. Out of them the supplier hands the insert its `Stock`, from which the effect is built between two blocks.
 * 4. Once nobody will hear the effect again, one of each kind rests until an insert wants it, if it takes little memory.
 *    That of others goes back to the workshop: to free it takes long, too.
 *
 * As soon as there is a workshop, `rehearse` goes the same way with each effect, so that its code is fast by then. Whoever
 * renders for nobody to hear has the time, and is supplied `atOnce`.
 */

/** Gets ready what effects are made of. */
export interface Supplier {
  /** Calls `take` at once or later, never while a block is rendered. */
  order(effect: string, values: ControlValues, take: (stock: Stock) => void): void
  /** Gives an effect of this kind that has played before, in the same way. Tells whether there is one. */
  lend?(kind: string, take: (effect: MadeEffect) => void): boolean
  /** Takes an effect that nobody hears any more. Tells whether it needs it. */
  keep?(effect: MadeEffect): boolean
}

export const atOnce: Supplier = {
  order: (_effect, _values, take) => take(freshStock),
}

type Take<Part> = (part: Part) => void

/** The same supplier, with something done around everything that somebody takes. */
export const around = (supplier: Supplier, wrap: <Part>(take: Take<Part>) => Take<Part>): Supplier => ({
  order: (effect, values, take) => supplier.order(effect, values, wrap(take)),
  lend: (kind, take) => supplier.lend?.(kind, wrap(take)) ?? false,
  keep: (effect) => supplier.keep?.(effect) ?? false,
})

export interface EffectOrder {
  readonly order: number
  readonly effect: string
  readonly values: ControlValues
}

/** What an engine has for its workshop. */
export interface Errand {
  readonly orders: readonly EffectOrder[]
  /** Memory that nobody needs any more. */
  readonly spare: readonly Float32Array<ArrayBuffer>[]
}

interface Waiting extends EffectOrder {
  readonly take: (stock: Stock) => void
}

/** What an effect takes, in the order in which it takes it. */
export interface EffectParts {
  readonly order: number
  /** All its memory in one piece, silent. */
  readonly memory: Float32Array<ArrayBuffer>
  /** Only those that have not been sent before. */
  readonly tables: readonly (readonly [name: string, table: Table])[]
}

/** To where the next piece of memory may begin. */
export const roundUp = (length: number): number => 16 * Math.ceil(length / 16)

/** Samples of an effect at rest. The long memory of a few would make browsers clean up while something sounds. */
const mostAtRest = 2 ** 18

type Send = (errand: Errand, transfer: ArrayBuffer[]) => void

/** Has everything made by a `Workshop` in another thread, or makes it here as long as there is none. */
export class WorkshopSupplier implements Supplier {
  private send: Send | undefined
  private readonly waiting: Waiting[] = []
  private readonly tables = new Map<string, Table>()
  private lastOrder = 0
  private orders: EffectOrder[] = []
  private spare: Float32Array<ArrayBuffer>[] = []
  private readonly resting = new Map<string, MadeEffect>()
  private readonly later: (work: () => void) => void

  /** `later` does something soon, but not before whoever asks for it has finished. */
  constructor(later: (work: () => void) => void = (work) => void Promise.resolve().then(work)) {
    this.later = later
  }

  /** Without a way to send, what was ordered before is made here too. */
  connect(send: Send | undefined): void {
    this.send = send
    if (send) return
    for (const { take } of this.waiting.splice(0)) take(freshStock)
  }

  order(effect: string, values: ControlValues, take: (stock: Stock) => void): void {
    if (!this.send) {
      take(freshStock)
      return
    }
    const order = ++this.lastOrder
    this.waiting.push({ order, effect, values, take })
    this.orders.push({ order, effect, values })
    this.sendSoon()
  }

  lend(kind: string, take: (effect: MadeEffect) => void): boolean {
    const effect = this.resting.get(kind)
    if (!effect) return false
    this.resting.delete(kind)
    this.later(() => take(effect))
    return true
  }

  keep(effect: MadeEffect): boolean {
    if (effect.length > mostAtRest || this.resting.has(effect.kind)) return false
    this.resting.set(effect.kind, effect)
    return true
  }

  /** Call it between blocks. */
  receive({ order, memory, tables }: EffectParts): void {
    for (const [name, table] of tables) this.tables.set(name, table)
    if (this.waiting[0]?.order !== order) return
    const { take } = this.waiting.shift() as Waiting
    this.later(() => take(this.unpack(memory)))
  }

  /** In one message for all effects of a preset: each takes the audio thread as long as a whole effect does. */
  private sendSoon(): void {
    if (this.orders.length + this.spare.length === 1) this.later(() => this.sendAll())
  }

  private sendAll(): void {
    const { orders, spare } = this
    this.orders = []
    this.spare = []
    this.send?.(
      { orders, spare },
      spare.map(({ buffer }) => buffer),
    )
  }

  private unpack(memory: Float32Array<ArrayBuffer>): Stock {
    let at = 0
    const places: NetworkPlace[] = []
    return {
      length: memory.length,
      memory(length) {
        const piece = memory.subarray(at, at + length)
        at += roundUp(length)
        return piece.length === length ? piece : freshStock.memory(length)
      },
      network(sampleRate) {
        const place = takeNetwork(sampleRate)
        places.push(place)
        return place
      },
      release: () => {
        places.splice(0).forEach(giveBack)
        if (memory.length === 0) return
        this.spare.push(memory)
        this.sendSoon()
      },
      table: <Kind extends Table>(name: string, make: () => Kind) =>
        (this.tables.get(name) as Kind | undefined) ?? freshStock.table(name, make),
    }
  }
}
