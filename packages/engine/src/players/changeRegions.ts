import type { FlatAudioRegion, FlatListDifference, FlatNoteRegion } from '@quavella/korvane_flat/FlatProject'
import type { Timeline } from '../time/Timeline.ts'

type FlatRegion = FlatAudioRegion | FlatNoteRegion

interface RegionPlayer<Region> {
  readonly region: Region
  readonly timeline: Timeline
}

/**
 * The players after an edit. Regions that sound as before keep theirs; `replaced` hears of every player that went
 * or came. Muted regions have none.
 */
export function changeRegions<Region extends FlatRegion, Player extends RegionPlayer<Region>>(
  players: readonly Player[],
  { put, removed }: FlatListDifference<Region>,
  timeline: Timeline,
  create: (region: Region) => Player,
  replaced: (before: Player | undefined, after: Player | undefined) => void,
): Player[] {
  const next = new Map(players.map((player) => [player.region.id, player]))
  const replace = (id: number, after?: Player) => {
    const before = next.get(id)
    if (after) next.set(id, after)
    else next.delete(id)
    replaced(before, after)
  }
  const kept = new Set(put.map((region) => region.id))
  for (const id of removed === 'others' ? [...next.keys()] : removed) if (!kept.has(id)) replace(id)
  for (const region of put) {
    const before = next.get(region.id)
    if (before?.timeline === timeline && soundsAlike(before.region, region)) continue
    replace(region.id, region.muted ? undefined : create(region))
  }
  return [...next.values()]
}

const soundsAlike = <Region extends FlatRegion>(a: Region, b: Region) =>
  Object.keys(a).every((key) => {
    const one = a[key as keyof Region]
    const other = b[key as keyof Region]
    if (!(one instanceof Float64Array && other instanceof Float64Array)) return one === other
    return one.length === other.length && one.every((value, i) => value === other[i])
  })
