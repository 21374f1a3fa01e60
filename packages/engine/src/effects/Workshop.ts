import { freshStock, type Stock, type Table } from '../dsp/Stock.ts'
import { effectTypes } from './effectTypes.ts'
import { type EffectOrder, type EffectParts, roundUp } from './Supplier.ts'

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
    let length = 0
    const stock: Stock = {
      memory(needed) {
        length += roundUp(needed)
        return new Float32Array(needed)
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
    // Memory that nobody has written to is only given by the system when somebody does.
    return { order, memory: new Float32Array(length).fill(0), tables }
  }
}

export const transferOf = ({ memory, tables }: EffectParts): ArrayBuffer[] => [
  memory.buffer,
  ...tables.map(([, table]) => table.buffer),
]
