/*
 * Measures edits on a project of 4,500 audio regions against the cost of merely constructing that
 * many. The project is built once, before the measurements, and its edits return new projects that
 * are dropped here, so each round starts from the same state.
 */
import { test } from 'vitest'
import { BufferAudioBlob } from '../content/AudioBlob.ts'
import { AudioData } from '../content/AudioData.ts'
import { AudioRegion } from '../regions/AudioRegion.ts'
import { TrackType } from '../TrackType.ts'
import { Track } from '../tracks/Track.ts'
import { Project } from './Project.ts'

const { tempo } = Project.empty
const audioData = new AudioData({ id: 'audio', blob: BufferAudioBlob.create(48_000, 1, 1000) })
/**
 * All regions share one piece of audio. At 120 beats per minute, 4 beats last 2 seconds, which is
 * where dataEnd comes from.
 */
const region = (id: string, startBeat: number) =>
  new AudioRegion({
    id,
    audioData,
    startBeat,
    length: 4,
    dataStart: 0,
    dataEnd: 2,
    fadeInBeats: 0,
    fadeOutBeats: 0,
    name: '',
    muted: false,
    regionMetadata: [],
    tempo,
  })

/** 30 tracks with 150 regions each. */
const project = Array.from({ length: 30 }, (_, index) => `track ${index}`).reduce((built, id) => {
  // Regions lie end to end: the one at place 149 starts at beat 596.
  const track = Array.from({ length: 150 }, (_, place) => region(`${id} ${place}`, place * 4))
  return built.modifyTrack(
    track.reduce<Track>((each, added) => each.addRegion(added), new Track({ id, type: TrackType.loop })),
  )
}, Project.empty)

test('4,500 regions', async ({ bench }) => {
  const ids = project.trackRegions.map(({ id }) => id)
  let next = 0
  let bpm = 119
  await bench.compare(
    bench('make 4,500 regions (reference)', () => {
      for (const id of ids) region(id, 0)
    }),
    bench('move one of them', () => {
      // The counter walks through the ids and wraps around after the last, so that rounds do not
      // keep hitting the same region.
      const moved = project.getRegion(ids[next++ % ids.length] as string)
      if (moved) project.modifyRegion(moved.modify({ startBeat: moved.startBeat + 1 }))
    }),
    bench('move all of them', () => {
      project.modifyRegions(
        project.trackRegions.map((each) => each.modify({ startBeat: each.startBeat + 1 })),
      )
    }),
    bench('change the tempo under all of them', () => {
      // Neither value is the project's own tempo of 120, so setBpm can't take the shortcut of
      // returning the project unchanged.
      bpm = bpm === 119 ? 121 : 119
      project.setBpm(bpm)
    }),
    { time: 500 },
  )
})
