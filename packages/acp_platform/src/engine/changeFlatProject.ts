/*
 * Applies a difference to a flat project and returns a new one, leaving both arguments as they
 * were. Tracks are removed first, then changed or added by id, and each track merges its own
 * channel, instrument and region lists the same way. What the difference leaves out stays as it
 * was.
 */
import {
  type FlatDifference,
  type FlatInstrument,
  type FlatListDifference,
  type FlatProject,
  type FlatTrack,
  type FlatTrackDifference,
  plainChannel,
} from '@quavella/korvane_flat/FlatProject'

const noInstrument: FlatInstrument = { engine: '', controls: {}, data: '', samples: {} }

/** The project that an engine plays after a difference. */
export function changeFlatProject(project: FlatProject, difference: FlatDifference): FlatProject {
  const { removedTracks, tracks = [], buses, master } = difference
  const kept = project.tracks.filter(({ id }) => !removedTracks?.includes(id))
  const changed = new Map(kept.map((track) => [track.id, track]))
  // A known id keeps its place in the map, and a new one goes to the end. A track that is both
  // removed and listed starts from nothing.
  for (const track of tracks) changed.set(track.id, changeTrack(changed.get(track.id), track))
  return {
    ...project,
    tracks: [...changed.values()],
    buses: buses ?? project.buses,
    master: { ...project.master, ...master },
  }
}

function changeTrack(before: FlatTrack | undefined, difference: FlatTrackDifference): FlatTrack {
  const { id, instrument } = difference
  // An instrument key that is present but undefined takes the instrument away, while a missing key
  // keeps it.
  return {
    id,
    channel: { ...plainChannel, ...before?.channel, ...difference.channel },
    instrument:
      'instrument' in difference
        ? instrument && { ...noInstrument, ...before?.instrument, ...instrument }
        : before?.instrument,
    audioRegions: changeList(before?.audioRegions ?? [], difference.audioRegions),
    noteRegions: changeList(before?.noteRegions ?? [], difference.noteRegions),
    automations: difference.automations ?? before?.automations ?? [],
  }
}

function changeList<Item extends { readonly id: number }>(
  items: readonly Item[],
  difference: FlatListDifference<Item> | undefined,
): readonly Item[] {
  if (!difference) return items
  const { put, removed } = difference
  const kept = removed === 'others' ? [] : items.filter(({ id }) => !removed.includes(id))
  // With items 1, 2, 3, removed [2] and put 3 and 4, the result is 1, the new 3, 4.
  return [...new Map([...kept, ...put].map((item) => [item.id, item])).values()]
}
