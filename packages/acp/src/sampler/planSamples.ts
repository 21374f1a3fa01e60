import type { RootState } from '@quavella/freedux/RootState'
import { strengthSpread } from '@quavella/korvane_flat/strengthSpread'
import { Pitch } from '@quavella/qpitch/Pitch'
import { NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { KeyMap } from '@quavella/qproject/instruments/KeyMap'
import type { Project } from '@quavella/qproject/project/Project'
import type { Track } from '@quavella/qproject/tracks/Track'
import { collect } from '@quavella/qutils/iterables'
import type { KeysInReach } from '../audio/notes/KeysInReach.ts'
import { getTrackOctaveOffset, getTransposedNotes, type Tone } from '../instruments/InstrumentUtils.ts'
import { getFirstBatch } from './getFirstBatch.ts'
import { inOrderOfSound } from './inOrderOfSound.ts'
import { SampleAudioDataResource } from './SampleAudioDataResource.ts'
import { keyMapDataOf, sampledProfileOf } from './sampledTracks.ts'

/**
 * The samples that the project lacks, in the order that lets each instrument sound soonest: those for the notes at
 * the playhead, then those for all notes, those for the keys in reach, and the spare ones. Only the first while some
 * instrument, or what it plays, is still on its way.
 */
export function planSamples(
  root: RootState,
  { noteTracks }: Project,
  keys?: KeysInReach,
): SampleAudioDataResource[] {
  const first: SampleAudioDataResource[] = []
  const used: SampleAudioDataResource[] = []
  const inReach: SampleAudioDataResource[] = []
  const spare: SampleAudioDataResource[] = []
  const isComplete = !noteTracks.some(isWaiting)
  for (const track of inOrderOfSound(root, noteTracks)) {
    const missing = findMissing(track)
    if (missing.length === 0) continue
    const firstFiles = filesFor(track, getFirstBatch(root, track))
    const usedFiles = usedFilesOf(track)
    const filesInReach = filesFor(track, keys?.trackId === track.id ? strikeAll(keys.velocity) : [])
    for (const sample of missing) {
      if (firstFiles.has(sample.file)) first.push(sample.copy({ prioritized: track.noteRegions.size > 0 }))
      else if (usedFiles.has(sample.file)) used.push(sample.copy({ prioritized: true }))
      else if (filesInReach.has(sample.file)) inReach.push(sample.copy({ prioritized: true }))
      else spare.push(sample.copy({ isSpare: true }))
    }
  }
  return isComplete ? [...first, ...used, ...inReach, ...spare] : first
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

const strikeAll = (velocity: number): Tone[] =>
  Array.from({ length: 128 }, (_, key) => ({ pitch: Pitch.fromMidi(key), velocity }))

interface Use {
  readonly keyMap: unknown
  readonly octaveOffset: number
  readonly files: ReadonlySet<string>
}

/** By the note regions: most edits leave those of most tracks alone. */
const knownUses = new WeakMap<object, Use>()

/** Of the recordings with which the track's instrument plays all its notes. */
export function usedFilesOf(track: Track): ReadonlySet<string> {
  const { noteRegions } = track
  const keyMap = keyMapDataOf(track)?.keymap
  const octaveOffset = getTrackOctaveOffset(track)
  const known = knownUses.get(noteRegions)
  if (known && known.keyMap === keyMap && known.octaveOffset === octaveOffset) return known.files
  const files = filesFor(track, getTransposedNotes(noteRegions.values, octaveOffset))
  knownUses.set(noteRegions, { keyMap, octaveOffset, files })
  return files
}

/** Of the recordings with which the track's instrument plays these notes. */
export function filesFor(track: Track, tones: readonly Tone[]): ReadonlySet<string> {
  const keyMap = keyMapDataOf(track)?.keymap
  return keyMap instanceof KeyMap ? filesOf(keyMap, tones) : new Set()
}

export function filesOf(keyMap: KeyMap, tones: readonly Tone[]): ReadonlySet<string> {
  // Velocities end at 1, so that each key has numbers of its own.
  const different = [
    ...new Map(tones.map((tone) => [2 * tone.pitch.midiPitch + tone.velocity, tone])).values(),
  ]
  const near = different.flatMap(({ pitch, velocity }) => [
    { pitch, velocity: Math.max(velocity - strengthSpread, 0.01) },
    { pitch, velocity: Math.min(velocity + strengthSpread, 1) },
  ])
  const samples = [
    ...keyMap.sampleDataForToneIndexes(different),
    ...keyMap.sampleDataForToneIndexes(near).filter(({ oneShot }) => oneShot),
  ]
  return new Set(samples.map(({ file }) => file))
}
