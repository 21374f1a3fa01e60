/*
 * Tests the change of tempo and key from the arithmetic up to the service. The first tests check
 * the transposition table and apply the region command directly to a small song. Those in the
 * middle share a helper that starts a tempo change and lets another edit happen during its first
 * audio request, to see which song, loops and key the result ends up with. The last one checks the
 * form fields that a stretch request sends over HTTP.
 */
import { SetBpm, SetKey, SetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { ResourcesState } from '@quavella/acp/resources/ResourcesState'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { projectOf } from '@quavella/acp/testing/projectStore'
import { Slice } from '@quavella/freedux/Slice'
import type { Store } from '@quavella/freedux/Store'
import { CompositeProgress } from '@quavella/qapirequest/CompositeProgress'
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { answerFrom, bodyOf } from '@quavella/qapirequest/testing/answerFrom'
import { Chord } from '@quavella/qpitch/Chord'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { Ancestor } from '@quavella/qproject/content/Ancestor'
import type { Project } from '@quavella/qproject/project/Project'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { expect, test } from 'vitest'
import { loopNamed } from '../../testing/loops.ts'
import { notes, openSong, recording } from '../../testing/studioStore.ts'
import { addRegionByExample } from '../edit/region_editing.ts'
import { ProcessClient } from './ProcessClient.ts'
import { timestretchAllRegions } from './project_util.ts'
import { TimestretchService } from './TimestretchService.ts'
import { TransposeByChord } from './TransposeByChord.ts'

/**
 * An absent name stays absent, which stands for a song without a key.
 */
const keyOf = (name: string | undefined) => (name === undefined ? undefined : MusicKey.getByShortName(name))

// Keys move the short way round: C to G is 5 down, not 7 up, and the even split from C to F# goes
// up. A minor key counts as its relative major, so Am to C moves nothing, and C to Cm goes 3 up to
// Eb.
test.each([
  ['C', 'G', undefined, -5, 'G'],
  ['C', 'F#', undefined, 6, 'F#'],
  ['Am', 'C', undefined, 0, 'Am'],
  ['C', 'Cm', undefined, 3, 'Eb'],
  [undefined, 'G', undefined, 0, 'G'],
  ['C', 'D', 'Am', 2, 'Bm'],
  ['C', 'D', 'F7', 0, 'D'],
])('from %s to %s, material in %s moves by %s semitones, into %s', (from, to, chord, semitones, next) => {
  const transpose = new TransposeByChord(keyOf(from), keyOf(to) as MusicKey)
  const own = chord === undefined ? undefined : Chord.parse(chord)
  expect(transpose.semiDiff(own)).toBe(semitones)
  expect(String(transpose.newChord(own))).toBe(next)
})

/**
 * Marks material whose length in seconds must survive a change of tempo.
 */
const loop = new Ancestor({ loopId: 'hat', shouldNotStretch: true })

/** As if the service had made everything anew. */
const madeAnew = (...regions: readonly (AudioRegion | undefined)[]) =>
  new Map(
    regions.flatMap((region) =>
      region ? [[region.data.id, region.data.derive(region.data.blob)] as const] : [],
    ),
  )

test('recordings follow the tempo, hits keep their length in seconds, and notes stay', async () => {
  // The hit is an ordinary recording until its data gets the ancestor that forbids stretching, so
  // the two regions differ in what the command looks at.
  const hit = recording({ startBeat: 8 })
  const song = await openSong({
    voice: { voice: recording(), hit: hit.copy({ audioData: hit.data.copy({ ancestor: loop }) }) },
    keys: { keys: notes() },
  })
  // Looks the region up at each call, so the same helper serves before and after the edit.
  const audioRegion = (id: string) => song.region(id) as AudioRegion
  const before = song.region('keys')
  const audio = madeAnew(audioRegion('voice'), audioRegion('hit'))
  // The song starts at 120, so a ratio of 1.2 belongs to 144. The command does not set the tempo
  // itself, hence the second one.
  await song.edit(timestretchAllRegions({ audio, tempoRatio: 1.2 }).andThen(new SetBpm({ newBpm: 144 })))
  expect(audioRegion('voice')).toMatchObject({ dataStart: 0, length: 4 })
  // Four beats at 120 take 2 seconds. At 144 they take 2 / 1.2, about 1.67, while the length in
  // beats stays 4.
  expect(audioRegion('voice').dataEnd).toBeCloseTo(2 / 1.2, 5)
  expect(audioRegion('hit')).toMatchObject({ dataStart: 0, dataEnd: 2 })
  // The hit still takes 2 seconds, which at 144 are 4.8 beats.
  expect(audioRegion('hit').length).toBeCloseTo(4.8, 5)
  // Compares identity: the notes must not even be copied.
  expect(song.region('keys')?.data).toBe(before?.data)
  // An empty map has no replacement for the voice, so the command fails instead of keeping audio
  // of the old tempo.
  await expect(song.edit(timestretchAllRegions({ audio: new Map(), tempoRatio: 2 }))).rejects.toThrow(
    'No timestretched data provided',
  )
})

test('a new key moves notes and the chords in names, but no other words', async () => {
  const song = await openSong({ keys: { keys: notes({ name: 'Riff [C] [live] [Am]' }) } })
  const transpose = new TransposeByChord(keyOf('C'), keyOf('D') as MusicKey)
  // The empty map is enough because this song has no audio regions. From C to D all chords go up
  // by 2, so Am becomes Bm.
  await song.edit(timestretchAllRegions({ audio: new Map(), tempoRatio: 1, transpose }))
  expect(song.region('keys')?.name).toBe('Riff [D] [live] [Bm]')
})

/** A song with one loop, and what changes its tempo to 90; somebody else does `meanwhile` while that takes long. */
async function changeTempoSlowly(meanwhile: (store: Store) => Promise<unknown>) {
  class Resources extends Slice {
    override readonly subStates = [ResourcesState.empty]
  }
  const { store } = await createHistoryStore(new Resources())
  const { project } = await openSong({ loops: { riff: loopRegion() } })
  await store.perform(new SetProject(project()), 'local')

  // Collects the tempo and key that each audio request was made for, in order.
  const targets: (readonly [bpm: number, key: MusicKey | undefined])[] = []
  const getAudioLoopData = async (_: unknown, { bpm, key }: Project) => {
    // `push` returns the new length, so the other edit runs during the first request only.
    // Requests that follow from it are answered at once.
    if (targets.push([bpm, key]) === 1) await meanwhile(store)
    return madeForLoop
  }
  const loops = { findLoop: async (id: string) => loopNamed(id), getAudioLoopData }
  const audioEngineService = { store, getController: () => loops }
  // The cast lets the service take an object with just the store and the two loop functions it is
  // given here.
  const service = new TimestretchService({ audioEngineService } as never)
  const { signal: cancelToken } = new AbortController()
  const changed = service.setBpm(90, { adjustsAudio: true, progress: new CompositeProgress(), cancelToken })
  // The promise travels inside an object: returned by itself, it would be awaited by this async
  // function, and a caller could not get hold of the rest before the change is over.
  return { changed, project: () => projectOf(store), targets }
}

/**
 * The two constants and the function here are used by the helper above, which works because its
 * body runs only when a test calls it, after the module has loaded.
 */
const riff = new Ancestor({ loopId: 'riff', shouldNotStretch: false })
/**
 * All requests are answered with this one data object, so a region that has followed the tempo is
 * known by its id.
 */
const madeForLoop = recording().data.copy({ ancestor: riff })
const loopRegion = (fields: Parameters<typeof recording>[0] = {}) => {
  const region = recording(fields)
  return region.copy({ audioData: region.data.copy({ ancestor: riff }) })
}

test('a tempo that takes long to change does not come to the song that is opened meanwhile', async () => {
  // Replaces the project by a copy with another id while the first request is under way.
  const { changed, project } = await changeTempoSlowly((store) =>
    store.perform(new SetProject(projectOf(store).copy({ id: 'other' })), 'local'),
  )
  // The change has to end without an error even though its song is gone. The new song stays at
  // 120.
  await changed
  expect(project()).toMatchObject({ id: 'other', bpm: 120 })
})

test('a loop that somebody adds while the tempo changes follows it too', async () => {
  const { changed, project } = await changeTempoSlowly((store) =>
    store.perform(addRegionByExample(loopRegion({ startBeat: 8 }), 'loops', 'added'), 'local'),
  )
  await changed
  expect(project().bpm).toBe(90)
  // Two equal ids: the loop from the start and the one added at beat 8 both got the new audio.
  expect(project().audioRegions.map(({ audioData }) => audioData.id)).toEqual([
    madeForLoop.id,
    madeForLoop.id,
  ])
})

test('a tempo comes to a song whose tempo and key somebody else changes meanwhile', async () => {
  const newKey = keyOf('D') as MusicKey
  const retune = new SetBpm({ newBpm: 140 }).andThen(new SetKey({ newKey }))
  const { changed, project, targets } = await changeTempoSlowly((store) => store.perform(retune, 'local'))
  await changed
  expect(project()).toMatchObject({ bpm: 90, key: newKey })
  // The new key makes the first audio outdated, so a second request asks for the same tempo in
  // that key. The other tempo of 140 has no such effect, and 90 wins in the end.
  expect(targets).toEqual([
    [90, undefined],
    [90, newKey],
  ])
})

test('the service is asked with ratios that show a fraction', async () => {
  const asked: string[] = []
  Origins.web = await answerFrom(async (request, response) => {
    asked.push(await bodyOf(request))
    // The error status ends the waiting with the first answer. What matters is the request that
    // was recorded before it.
    response.end(JSON.stringify({ id: '7', status: 'ERROR', created: 0 }))
  })
  const ratios = { timeRatio: 1, frequencyRatio: 1.5 }
  const { signal } = new AbortController()
  const processes = new ProcessClient(new HttpClient())
  await expect(
    processes.timestretch2AndWait('gs://qvuau/a.ogg', ratios, new CompositeProgress(), signal),
  ).rejects.toThrow('task failed')
  // The whole number 1 must go out as `1.0`, while 1.5 needs no change.
  expect(Object.fromEntries(new URLSearchParams(asked[0]))).toEqual({
    sourceUrl: 'gs://qvuau/a.ogg',
    destinationFormat: 'ogg',
    timeRatio: '1.0',
    frequencyRatio: '1.5',
    maxDuration: '600',
  })
})
