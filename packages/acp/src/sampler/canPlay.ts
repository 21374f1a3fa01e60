import type { RootState } from '@quavella/freedux/RootState'
import { type AudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Track } from '@quavella/qproject/tracks/Track'
import { getFirstBatch } from './getFirstBatch.ts'
import { filesFor, samplesOf, usedFilesOf } from './neededFiles.ts'
import { sampledProfileOf } from './sampledTracks.ts'

/**
 * Whether the recordings are here for what the track is most likely to play next. Nobody waits for what can't be had.
 * `isReady` is asked of those that are loaded.
 */
export const canPlay = (root: RootState, track: Track, isReady: (sample: AudioBlob) => boolean): boolean =>
  hasSamples(track, filesFor(track, getFirstBatch(root, track)), isReady)

/** The same for all notes of the track. */
export const canPlayNotes = (track: Track): boolean => hasSamples(track, usedFilesOf(track), () => true)

function hasSamples(track: Track, files: ReadonlySet<string>, isReady: (sample: AudioBlob) => boolean) {
  if (sampledProfileOf(track)?.patchUrl === undefined) return true
  if (!track.softwareInstrumentState?.instrumentData) return false
  // All of them are asked, so that they get ready side by side.
  return samplesOf(track, files).filter((blob) => !isHere(blob, isReady)).length === 0
}

const isHere = (blob: AudioBlob, isReady: (sample: AudioBlob) => boolean): boolean =>
  blob instanceof NonLoadedAudioBlob ? blob.failedLoading : isReady(blob)
