import type { RootState } from '@quavella/freedux/RootState'
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Project } from '@quavella/qproject/project/Project'
import type { Track } from '@quavella/qproject/tracks/Track'
import { collect } from '@quavella/qutils/iterables'
import { getFirstBatch } from './getFirstBatch.ts'
import { inOrderOfSound } from './inOrderOfSound.ts'
import { type AtHand, filesAtHand, filesFor, none, usedFilesOf } from './neededFiles.ts'
import { SampleAudioDataResource } from './SampleAudioDataResource.ts'
import { keyMapDataOf, sampledProfileOf } from './sampledTracks.ts'

/**
 * The samples that the project lacks, in the order in which somebody wants to hear them: those for the key that was
 * touched, for all keys in reach, for the notes at the playhead, for all notes, for what somebody may try on an empty
 * track, and the spare ones. While some instrument, or what it plays, is still on its way, nobody knows all notes.
 */
export function planSamples(
  root: RootState,
  { noteTracks }: Project,
  hands: AtHand = {},
): SampleAudioDataResource[] {
  const isComplete = !noteTracks.some(isWaiting)
  const wanted: SampleAudioDataResource[][] = [[], [], [], []]
  const spare: SampleAudioDataResource[] = []
  for (const track of inOrderOfSound(root, noteTracks, hands.keys)) {
    const missing = findMissing(track)
    if (missing.length === 0) continue
    const first = filesFor(track, getFirstBatch(root, track))
    const uses = [
      ...filesAtHand(track, hands),
      ...(track.noteRegions.size === 0 ? [none, first] : [first, isComplete ? usedFilesOf(track) : none]),
    ]
    for (const sample of missing) {
      const use = uses.findIndex((files) => files.has(sample.file))
      if (use >= 0) wanted[use]?.push(sample)
      else if (isComplete) spare.push(sample.copy({ isSpare: true }))
    }
  }
  return [...wanted.flat(), ...spare]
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
    return new SampleAudioDataResource({ instrumentId, file, blobId, keyMapVersion, blob })
  })
}
