import { week } from '@quavella/qutils/durations'
import type { LoopRow } from '@quavella/qv_api_client/contract/catalogue'

const newFor = 2 * week

/** The order for browsing: new loops first, then all others so that neighbours differ as long as they can. */
export function orderLoops(rows: readonly LoopRow[]): string[] {
  const isNew = (row: LoopRow) => Date.now() - Date.parse(row[15]) < newFor
  return [rows.filter(isNew), rows.filter((row) => !isNew(row))].flatMap(mix).map(([id]) => id)
}

/** Takes one of the kind that has most left, but never of the same kind as the one before. */
function mix(rows: readonly LoopRow[]): LoopRow[] {
  const kinds = [...Map.groupBy(rows, ([, , , , , , , , , [tag]]) => tag).values()].map((kind) => [...kind])
  let last: LoopRow[] | undefined
  return rows.map(() => {
    const others = kinds.filter((kind) => kind !== last && kind.length > 0)
    last = others.reduce((most, kind) => (kind.length > most.length ? kind : most), others[0] ?? last ?? [])
    return last.shift() as LoopRow
  })
}

/**
 * Loops that go with some others: those that share most tags with them, and of these the nearest in tempo. What has no
 * tempo comes last: a song needs something to play along with first.
 */
export function recommendLoops(rows: readonly LoopRow[], used: readonly LoopRow[], count: number): string[] {
  const tags = new Set(used.flatMap((row) => row[9]))
  const tempos = used.map((row) => row[4]).filter((tempo) => tempo > 0)
  const distance = ([, , , , tempo]: LoopRow) =>
    tempo === 0 ? 1 : Math.min(...tempos.map((other) => Math.abs(Math.log(tempo / other))), 1)
  const present = new Set(used.map(([id]) => id))
  return rows
    .filter(([id]) => !present.has(id))
    .map((row) => ({ row, shared: row[9].filter((tag) => tags.has(tag)).length, distance: distance(row) }))
    .filter(({ shared }) => shared > 0)
    .sort((one, other) => other.shared - one.shared || one.distance - other.distance)
    .slice(0, count)
    .map(({ row: [id] }) => id)
}
