import type { RootState } from '@quavella/freedux/RootState'
import { type AudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Track } from '@quavella/qproject/tracks/Track'
import { getFirstBatch } from './getFirstBatch.ts'
import { filesFor } from './planSamples.ts'
import { keyMapDataOf, sampledProfileOf } from './sampledTracks.ts'

/**
 * Whether the recordings are here for what the track is most likely to play next. Nobody waits for what can't be had.
 * `isReady` is asked of those that are loaded.
 */
export function canPlay(root: RootState, track: Track, isReady: (sample: AudioBlob) => boolean): boolean {
  if (sampledProfileOf(track)?.patchUrl === undefined) return true
  if (!track.softwareInstrumentState?.instrumentData) return false
  const samples = keyMapDataOf(track)?.sampleAudioBlobs
  const needed = [...filesFor(track, getFirstBatch(root, track))].map((file) => samples?.get(file))
  // All of them are asked, so that they get ready side by side.
  return needed.filter((blob) => blob && !isHere(blob, isReady)).length === 0
}

const isHere = (blob: AudioBlob, isReady: (sample: AudioBlob) => boolean): boolean =>
  blob instanceof NonLoadedAudioBlob ? blob.failedLoading : isReady(blob)
