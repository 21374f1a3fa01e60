/*
 * Builds the command that fits the regions of a song to a new tempo, a new key or both. Audio
 * regions come first: each takes its replacement data from the map by the id of its old data, and
 * its transcript and measures follow the tempo. With a transposition, chords in region names move
 * as well, and then the notes on pitched tracks. The project's own tempo and key are not set here,
 * so whoever performs the command sets them beside it.
 */
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import {
  SetRegionData,
  SetRegionName,
  SetRegionTranscript,
} from '@quavella/acp/project_management/commands/regionCommands'
import { type Command, program } from '@quavella/freedux/Command'
import { Chord } from '@quavella/qpitch/Chord'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { modifyAudioRegion } from '../edit/region_util.ts'
import { audioRegionsOf } from './audioRegionsOf.ts'
import type { TransposeByChord } from './TransposeByChord.ts'

export interface StretchChanges {
  /** What takes the place of all audio, by the id of the old one. */
  readonly audio: ReadonlyMap<string, AudioData>
  /** The new tempo divided by the old one. */
  readonly tempoRatio: number
  /** None when the key stays. */
  readonly transpose?: TransposeByChord | undefined
}

/**
 * Drum tracks are note-based too, but with them left out neither their notes nor the names of
 * their regions change with the key.
 */
const hasPitch = ({ type }: Track) =>
  type.dataType === 'NoteBased' && type !== TrackType.drums && type !== TrackType.drummer

/** Lets all regions follow a new tempo or key, with audio that was made for it. */
export const timestretchAllRegions = ({ audio, tempoRatio, transpose }: StretchChanges): Command =>
  program(function* () {
    const project = yield* new GetProject()
    for (const { trackId, region } of audioRegionsOf(project)) {
      yield* replaceAudio(region, trackId, audio, tempoRatio)
      if (transpose) yield* transposeName(region, trackId, transpose)
    }
    // A tempo alone leaves note regions as they are, down to the same data object.
    if (!transpose) return
    // Regions with the same notes still have the same notes afterwards.
    const transposed = new Map<string, NoteData>()
    for (const track of project.tracks.values.filter(hasPitch)) {
      for (const region of track.regions) {
        if (!(region instanceof NoteRegion)) continue
        const { data: old } = region
        // Notes are looked up by their old id first, so regions that share data get one transposed
        // copy, not one each. The distance depends on the chord of the loop the notes came from,
        // if there is one.
        const data = transposed.get(old.id) ?? old.transpose(transpose.semiDiff(old.ancestor?.chord))
        transposed.set(old.id, data)
        const place = { trackId: track.id, regionId: region.id }
        yield* new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: false })
        yield* transposeName(region, track.id, transpose)
      }
    }
  })

const replaceAudio = (
  region: AudioRegion,
  trackId: string,
  audio: StretchChanges['audio'],
  tempoRatio: number,
): Command =>
  program(function* () {
    const { id: regionId, transcript, dataStart, dataEnd, length } = region
    const place = { trackId, regionId }
    const data = audio.get(region.data.id)
    // A replacement is required for the data of each audio region that gets here, also when the
    // ratio is 1.
    if (!data) throw new RangeError(`No timestretched data provided for data id ${region.data.id}`)
    yield* new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: false })
    // With only a new key the timing is unchanged, so transcript and measures stay.
    if (tempoRatio === 1) return
    if (transcript) {
      if (!transcript.isLoaded) throw new Error("Can't time stretch unloaded transcript")
      const source = { transcript: transcript.timeStretch(createUuid(), tempoRatio) }
      yield* new SetRegionTranscript({ ...place, source, ignoreOnClientIdMismatch: false })
    }
    // Material that must not stretch lasts as long in seconds as before, so it covers more beats
    // at a faster tempo: 4 beats at ratio 1.2 become 4.8. Other audio keeps its beats, and its
    // place in the data shrinks instead: an end at 2 becomes about 1.67.
    const keepsDuration = region.data.ancestor?.shouldNotStretch === true
    const measures = keepsDuration
      ? { dataStart, dataEnd, length: length * tempoRatio }
      : { dataStart: dataStart / tempoRatio, dataEnd: dataEnd / tempoRatio }
    yield* modifyAudioRegion(regionId, trackId, measures)
  })

/** Chords in a name stand in square brackets. */
const transposeName = ({ id: regionId, name }: Region, trackId: string, transpose: TransposeByChord) =>
  new SetRegionName({
    trackId,
    regionId,
    name: name.replace(/\[(.*?)\]/g, (match, text: string) => {
      // The lazy pattern ends at the first closing bracket, so `[C] [Am]` is two chords. Text that
      // is no chord goes back with its brackets untouched.
      const chord = parseChord(text)
      return chord ? `[${transpose.newChord(chord)}]` : match
    }),
  })

/** None for other words in brackets. */
function parseChord(text: string): Chord | undefined {
  // A failed parse is an ordinary answer here, since names may hold any words in brackets.
  try {
    return Chord.parse(text)
  } catch {
    return undefined
  }
}
