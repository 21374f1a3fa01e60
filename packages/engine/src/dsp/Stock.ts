import { type NetworkPlace, takeNetwork } from '../kernels/networks.ts'

export type Table = Float32Array<ArrayBuffer> | Float64Array<ArrayBuffer>

/**
 * Where effects take what would hold the audio callback up: long memory, and tables that take a while to compute. A
 * live engine gets both from another thread, which builds the effect once to see what it takes. So an effect takes
 * everything while it is built, and always the same things in the same order.
 */
export interface Stock {
  /** Silence, for one owner. */
  memory(length: number): Float32Array
  /** One for all who ask for this name. Nobody writes to it. */
  table<Kind extends Table>(name: string, make: () => Kind): Kind
  /** The place of a reverberating network, for one owner. */
  network(sampleRate: number): NetworkPlace
  /** How much memory it has in all, where that was known before. */
  readonly length?: number
  /** Frees the memory of an effect that has sounded for the last time, where collecting it would hold sound up. */
  release?(): void
}

/** Silence in double precision, for one owner. */
export function doublesFrom(stock: Stock, length: number): Float64Array {
  const { buffer, byteOffset } = stock.memory(2 * length)
  return new Float64Array(buffer, byteOffset, length)
}

const tables = new Map<string, Table>()

/** Makes everything on the spot, for whoever has the time. */
export const freshStock: Stock = {
  memory: (length) => new Float32Array(length),
  network: takeNetwork,
  table: <Kind extends Table>(name: string, make: () => Kind): Kind => {
    const known = tables.get(name) as Kind | undefined
    if (known) return known
    const table = make()
    tables.set(name, table)
    return table
  },
}
