import { discard } from '../audio/discard.ts'
import { freshStock, type Stock, type Table } from '../dsp/Stock.ts'
import { effectTypes } from '../effects/effectTypes.ts'
import { giveBack } from '../kernels/networks.ts'
import { type EffectOrder, type EffectParts, type Errand, roundUp } from './Supplier.ts'

/** Finds out what effects of another thread are made of, by building each once, and makes that ready. */
export class Workshop {
  private readonly sampleRate: number
  private readonly sent = new Set<string>()

  constructor(sampleRate: number) {
    this.sampleRate = sampleRate
  }

  prepare({ order, effect, values }: EffectOrder): EffectParts {
    const { sampleRate, sent } = this
    const tables: [string, Table][] = []
    const pieces: Float32Array[] = []
    const stock: Stock = {
      memory(needed) {
        const piece = new Float32Array(needed)
        pieces.push(piece)
        return piece
      },
      network(sampleRate) {
        const place = freshStock.network(sampleRate)
        giveBack(place)
        return place
      },
      table(name, make) {
        const table = freshStock.table(name, make)
        if (!sent.has(name)) tables.push([name, table.slice()])
        sent.add(name)
        return table
      },
    }
    const clock = { sampleRate, beatsPerSecond: 2, beat: 0, playing: false }
    effectTypes.get(effect)?.create(clock, stock, values)
    const length = pieces.reduce((sum, piece) => sum + roundUp(piece.length), 0)
    pieces.forEach(discard)
    // Memory that nobody has written to is only given by the system when somebody does.
    return { order, memory: new Float32Array(length).fill(0), tables }
  }
}

const transferOf = ({ memory, tables }: EffectParts): ArrayBuffer[] => [
  memory.buffer,
  ...tables.map(([, table]) => table.buffer),
]

interface Port {
  onmessage: ((message: { readonly data: Errand }) => void) | null
  postMessage(parts: EffectParts, transfer: ArrayBuffer[]): void
}

/**
 * Milliseconds after each order and each answer, so that the engine has a block of its own to build an effect. Nothing is
 * made here meanwhile: a thread that asks for memory waits while another takes or frees much of it.
 */
const pause = 3

/** Does the work that an engine orders through its port. */
export function runWorkshop(sampleRate: number, port: Port): void {
  const workshop = new Workshop(sampleRate)
  const waiting: EffectOrder[] = []
  const prepareNext = () => {
    const next = waiting.shift()
    if (!next) return
    const parts = workshop.prepare(next)
    port.postMessage(parts, transferOf(parts))
    if (waiting.length > 0) setTimeout(prepareNext, pause)
  }
  port.onmessage = ({ data: { orders, spare } }) => {
    spare.forEach(discard)
    const rests = waiting.length === 0
    waiting.push(...orders)
    if (rests && waiting.length > 0) setTimeout(prepareNext, pause)
  }
}
