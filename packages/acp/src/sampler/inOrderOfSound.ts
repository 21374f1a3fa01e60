import type { RootState } from '@quavella/freedux/RootState'
import type { Track } from '@quavella/qproject/tracks/Track'
import type { KeysInReach } from '../audio/notes/KeysInReach.ts'
import { ComposedPlayheadPositionState } from '../audio/state/ComposedPlayheadPositionState.ts'

/**
 * The track whose keys are in reach, and then the others from the playhead on: what sounds next comes first, and what has
 * nothing to play comes last.
 */
export function inOrderOfSound(
  root: RootState,
  tracks: readonly Track[],
  keys: KeysInReach | undefined,
): readonly Track[] {
  const playhead = ComposedPlayheadPositionState.of(root).getCurrentPositionBeats()
  const nextBeats = new Map(
    tracks.map((track) => {
      const { startBeat = Number.MAX_VALUE } = track.regionClosestToBeat(playhead) ?? {}
      return [track, track.id === keys?.trackId ? -1 : Math.max(playhead, startBeat)]
    }),
  )
  const nextBeat = (track: Track) => nextBeats.get(track) as number
  return tracks.toSorted((a, b) => nextBeat(a) - nextBeat(b))
}
