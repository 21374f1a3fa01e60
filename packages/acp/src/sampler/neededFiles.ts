import { strengthSpread } from '@quavella/korvane_flat/strengthSpread'
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { Pitch } from '@quavella/qpitch/Pitch'
import type { AudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Track } from '@quavella/qproject/tracks/Track'
import { collect } from '@quavella/qutils/iterables'
import type { KeysInReach } from '../audio/notes/KeysInReach.ts'
import type { Touch } from '../audio/notes/NotePlaybackController.ts'
import { getTrackOctaveOffset, getTransposedNotes, type Tone } from '../instruments/InstrumentUtils.ts'
import { keyMapDataOf } from './sampledTracks.ts'

export const none: ReadonlySet<string> = new Set()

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

/** What somebody plays by hand. */
export interface AtHand {
  readonly keys?: KeysInReach | undefined
  /** The last key that was pressed. */
  readonly touch?: Touch | undefined
}

/** Of the recordings with which the track's instrument answers the last key that was pressed, and any key in reach. */
export function filesAtHand(
  track: Track,
  { keys, touch }: AtHand,
): readonly [touched: ReadonlySet<string>, inReach: ReadonlySet<string>] {
  if (keys?.trackId !== track.id) return [none, none]
  const { velocity } = keys
  const all = Array.from({ length: 128 }, (_, key) => ({ pitch: Pitch.fromMidi(key), velocity }))
  return [touch?.trackId === track.id ? filesOfTouch(track, touch) : none, filesFor(track, all)]
}

export function filesOfTouch(track: Track, { midiPitch, velocity }: Touch): ReadonlySet<string> {
  const pitch = Pitch.fromMidi(midiPitch).transposeClamped(12 * getTrackOctaveOffset(track))
  return filesFor(track, [{ pitch, velocity }])
}

/** What is known of them, loaded or not. */
export const samplesOf = (track: Track, files: ReadonlySet<string>): readonly AudioBlob[] =>
  collect([...files], (file) => keyMapDataOf(track)?.sampleAudioBlobs.get(file))
