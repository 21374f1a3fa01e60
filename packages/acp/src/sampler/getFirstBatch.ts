/*
 * Guesses which tones a track needs first, so that their recordings can be fetched or waited for
 * before others. Notes of the region closest to the playhead win; without a note region there, the
 * track's type, its preset's category and the project's key decide.
 */
import type { RootState } from '@quavella/freedux/RootState'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { Pitch } from '@quavella/qpitch/Pitch'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { ComposedPlayheadPositionState } from '../audio/state/ComposedPlayheadPositionState.ts'
import { getTrackOctaveOffset, getTransposedNotes, type Tone } from '../instruments/InstrumentUtils.ts'
import { PresetsState } from '../presets/PresetsState.ts'
import { ProjectState } from '../project_management/ProjectState.ts'

const strike = (pitch: Pitch): Tone => ({ pitch, velocity: 1 })

/** Kick, snare and closed hi-hat. */
const drums = [Pitch.C1, Pitch.D1, Pitch.Gb1].map(strike)
const cMajor = MusicKey.values[0] as MusicKey

/** What a track is most likely to play next: the notes at the playhead, or what somebody tries on an empty one. */
export function getFirstBatch(root: RootState, track: Track): readonly Tone[] {
  const playhead = ComposedPlayheadPositionState.of(root).getCurrentPositionBeats()
  const region = track.regionClosestToBeat(playhead)
  // Another kind of region, or none at all, falls through to the guesses below.
  if (region instanceof NoteRegion) return getTransposedNotes([region], getTrackOctaveOffset(track))
  if (track.type === TrackType.drums) return drums
  // An unknown preset leaves the category empty, and the track then counts as no bass.
  const { meta } = root.get(PresetsState).getPresetById(track.trackPreset.id) ?? {}
  const octaves = /bass/i.test(meta?.subCategoryName ?? '') ? [1, 0, 2] : [3, 4, 5]
  const { classes } = root.get(ProjectState).project.key ?? cMajor
  // Each octave contributes every pitch class of the key: seven classes in three octaves make 21
  // tones.
  return octaves.flatMap((octave) => classes.map((pitchClass) => strike(Pitch.get(pitchClass, octave))))
}
