import type { Project } from '@quavella/qproject/project/Project'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Track } from '@quavella/qproject/tracks/Track'
import {
  flag,
  integer,
  list,
  number,
  optional,
  type ReadBy,
  record,
  text,
  tuple,
} from '@quavella/qutils/codecs'
import { clamp } from '@quavella/qutils/numbers'
import type { PeakDataState } from '../peaks/PeakDataState.ts'

/** A track that plays. */
const lane = record({
  color: optional(integer),
  isAudio: flag,
  /** Where its regions begin and end, in seconds. */
  regions: list(tuple(number, number)),
  /** A digit for each column: how loud the audio is there, or how high the notes are; 0 where there is nothing. */
  marks: text,
})
export type SongLane = ReadBy<typeof lane>

/** How a song looks where there is no room for its timeline; small enough to be kept of every song. */
export const songPicture = record({
  /** Of the latest mix that is known of, in seconds. */
  duration: optional(number),
  /** When the last region ends, in seconds: the columns reach as far. */
  end: number,
  lanes: list(lane),
})
export type SongPicture = ReadBy<typeof songPicture>

export const columnCount = 64
const highest = 9

/** With as much of its sound as is here. */
export function drawSong(project: Project, peaks: PeakDataState, duration?: number): SongPicture {
  const { beatsPerSecond } = project.tempo
  const tracks = project.tracks.values
    .filter(({ regions }) => regions.length > 0)
    .toSorted((a, b) => a.index - b.index)
  const endBeat = tracks
    .flatMap(({ regions }) => regions)
    .reduce((end, region) => Math.max(end, region.endBeat), 0)
  const toSeconds = (beat: number) => Math.round((beat / beatsPerSecond) * 100) / 100
  const lanes = tracks.map((track) => ({
    color: track.predefinedColorIndex,
    isAudio: track.isAudio,
    regions: track.regions.map(
      ({ startBeat, endBeat }) => [toSeconds(Math.max(0, startBeat)), toSeconds(endBeat)] as const,
    ),
    marks: marksOf(track, endBeat / columnCount, peaks),
  }))
  return { duration, end: toSeconds(endBeat), lanes }
}

function marksOf(track: Track, columnBeats: number, peaks: PeakDataState): string {
  const marks = new Uint8Array(columnCount)
  const pitches = track.noteRegions.values.flatMap(({ noteData }) =>
    noteData.notes.map(({ pitch }) => pitch.midiPitch),
  )
  const lowest = pitches.reduce((least, pitch) => Math.min(least, pitch), 127)
  const range = pitches.reduce((most, pitch) => Math.max(most, pitch), 0) - lowest
  for (const region of track.regions) {
    const first = Math.max(0, Math.round(region.startBeat / columnBeats))
    const end = Math.min(columnCount, Math.round(region.endBeat / columnBeats))
    for (let column = first; column < end; column++) {
      const beat = Math.max(0, column * columnBeats - region.startBeat) % region.dataLength
      const height =
        region instanceof AudioRegion
          ? loudnessAt(region, beat, columnBeats, peaks)
          : heightAt(region as NoteRegion, beat, columnBeats, (pitch) => (pitch - lowest + 1) / (range + 1))
      marks[column] = Math.max(marks[column] as number, Math.ceil(clamp(height, 0, 1) * highest))
    }
  }
  return marks.join('')
}

function loudnessAt(region: AudioRegion, beat: number, beats: number, peaks: PeakDataState): number {
  const { beatsPerSecond } = region.tempo
  const known = peaks.getByDataId(region.audioData.id)
  const start = region.dataStart + beat / beatsPerSecond
  return known?.maxSamplesInRange(1, beats / beatsPerSecond, start)[0] ?? 0
}

/** Of the highest note that sounds. */
function heightAt(region: NoteRegion, start: number, beats: number, heightOf: (pitch: number) => number) {
  const from = region.dataStartBeat + start
  const sounding = region.noteData.notes.filter(
    (note) => note.beat < from + beats && note.beat + note.length > from,
  )
  return sounding.reduce((most, { pitch }) => Math.max(most, heightOf(pitch.midiPitch)), 0)
}
