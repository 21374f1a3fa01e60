import type { RootState } from '@quavella/freedux/RootState'
import { NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { KeyMap } from '@quavella/qproject/instruments/KeyMap'
import type { Project } from '@quavella/qproject/project/Project'
import type { Track } from '@quavella/qproject/tracks/Track'
import { collect } from '@quavella/qutils/iterables'
import { getTrackOctaveOffset, getTransposedNotes, type Tone } from '../instruments/InstrumentUtils.ts'
import { getFirstBatch } from './getFirstBatch.ts'
import { SampleAudioDataResource } from './SampleAudioDataResource.ts'
import { keyMapDataOf, sampledProfileOf } from './sampledTracks.ts'

/**
 * The samples that the project lacks, in the order that lets each instrument sound soonest: those for the notes at
 * the playhead, then those for all notes, then the others. Only the first while some instrument, or what it plays, is
 * still on its way.
 */
export function planSamples(root: RootState, { noteTracks }: Project): SampleAudioDataResource[] {
  const first: SampleAudioDataResource[] = []
  const used: SampleAudioDataResource[] = []
  const unused: SampleAudioDataResource[] = []
  const isComplete = !noteTracks.some(isWaiting)
  for (const track of noteTracks) {
    const missing = findMissing(track)
    if (missing.length === 0 || !track.allNoteBlobsFinishedLoading) continue
    const regions = track.noteRegions.values
    const firstFiles = filesFor(track, getFirstBatch(root, track))
    const usedFiles = filesFor(track, getTransposedNotes(regions, getTrackOctaveOffset(track)))
    for (const sample of missing) {
      if (firstFiles.has(sample.file)) first.push(sample.copy({ prioritized: regions.length > 0 }))
      else if (usedFiles.has(sample.file)) used.push(sample.copy({ prioritized: true }))
      else unused.push(sample)
    }
  }
  return isComplete ? [...first, ...used, ...unused] : first
}

function isWaiting(track: Track): boolean {
  const data = keyMapDataOf(track)
  if (data) return data.keymap instanceof KeyMap && !track.allNoteBlobsFinishedLoading
  return sampledProfileOf(track)?.patchUrl !== undefined && !track.softwareInstrumentState?.instrumentData
}

function findMissing(track: Track): SampleAudioDataResource[] {
  const [profile, data] = [sampledProfileOf(track), keyMapDataOf(track)]
  if (!profile || !(data?.keymap instanceof KeyMap)) return []
  const { version: keyMapVersion, samples } = data.keymap
  return collect(samples, ({ file, blobId }) => {
    const blob = data.sampleAudioBlobs.get(file) ?? NonLoadedAudioBlob.unknown
    if (!(blob instanceof NonLoadedAudioBlob) || blob.failedLoading) return undefined
    const { instrumentId } = profile
    return new SampleAudioDataResource({
      instrumentId,
      file,
      blobId,
      keyMapVersion,
      blob,
      prioritized: false,
    })
  })
}

/** Of the recordings with which the track's instrument plays these notes. */
export function filesFor(track: Track, tones: readonly Tone[]): ReadonlySet<string> {
  const keyMap = keyMapDataOf(track)?.keymap
  const samples = keyMap instanceof KeyMap ? keyMap.sampleDataForToneIndexes(tones) : []
  return new Set(samples.map(({ file }) => file))
}
