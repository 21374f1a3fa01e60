import type { RootState } from '@quavella/freedux/RootState'
import { type AudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Track } from '@quavella/qproject/tracks/Track'
import { getTrackOctaveOffset, getTransposedNotes } from '../instruments/InstrumentUtils.ts'
import { getFirstBatch } from './getFirstBatch.ts'
import { filesFor } from './planSamples.ts'
import { keyMapDataOf, sampledProfileOf } from './sampledTracks.ts'

/**
 * Whether the recordings for the track's notes are here, or for what one tries first on an empty track. Nobody waits
 * for what can't be had. `isReady` is asked of those that are loaded.
 */
export function canPlay(root: RootState, track: Track, isReady: (sample: AudioBlob) => boolean): boolean {
  if (sampledProfileOf(track)?.patchUrl === undefined) return true
  if (!track.softwareInstrumentState?.instrumentData) return false
  const regions = track.noteRegions.values
  const tones =
    regions.length > 0 ? getTransposedNotes(regions, getTrackOctaveOffset(track)) : getFirstBatch(root, track)
  const samples = keyMapDataOf(track)?.sampleAudioBlobs
  const needed = [...filesFor(track, tones)].map((file) => samples?.get(file))
  // All of them are asked, so that they get ready side by side.
  return needed.filter((blob) => blob && !isHere(blob, isReady)).length === 0
}

const isHere = (blob: AudioBlob, isReady: (sample: AudioBlob) => boolean): boolean =>
  blob instanceof NonLoadedAudioBlob ? blob.failedLoading : isReady(blob)
