/*
 * Checks two decisions about a loop and a song: which span of beats the loop gets from the cycle,
 * and which tempo and key the project has with it. The functions work on plain values, so the
 * cases build cycles, tracks and loops directly and need no store.
 */
import { CycleState } from '@quavella/acp/audio/state/CycleState'
import { INumRange } from '@quavella/qparam/INumRange'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Project } from '@quavella/qproject/project/Project'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { expect, test } from 'vitest'
import { loopNamed } from '../../testing/loops.ts'
import { notes } from '../../testing/studioStore.ts'
import { adoptTempoAndKey } from './adoptTempoAndKey.ts'
import { regionFillsCycle, resolveLoopCycleFill } from './loop_cycle_fill.ts'

const cycle = (start: number, end: number, enabled = true) =>
  new CycleState({ enabled, rangeBeats: new INumRange(start, end) })

// Each loop is offered at beat 8. The first case moves it to the start of the cycle, 4, with the
// length 12 - 4 = 8; the others keep beat 8 and get no length.
test.each([
  ['fills the cycle', cycle(4, 12), {}, { startBeat: 4, length: 8 }],
  ['sounds once where it lies without one', cycle(4, 12, false), {}, { startBeat: 8 }],
  ['sounds once when it is a one-shot', cycle(4, 12), { isOneShot: true }, { startBeat: 8 }],
  ['takes no notice of a cycle without length', cycle(4, 4), {}, { startBeat: 8 }],
])('a loop %s', (_, state, loop, span) => {
  expect(resolveLoopCycleFill(state, 8, loopNamed('', loop))).toEqual(span)
})

test('a region fills the cycle only with both its ends', () => {
  const range = { start: 4, end: 12 }
  expect(regionFillsCycle({ startBeat: 4, length: 8 }, range)).toBe(true)
  // This one starts right but ends at 8; the next has the right length but starts at 8.
  expect(regionFillsCycle({ startBeat: 4, length: 4 }, range)).toBe(false)
  expect(regionFillsCycle({ startBeat: 8, length: 8 }, range)).toBe(false)
  expect(regionFillsCycle({ startBeat: 4, length: 8 }, undefined)).toBe(false)
})

const trackOf = (type: TrackType) => {
  // The note is needed, since a track with empty regions does not count as melodic. With the same
  // note, a drum track still has no melody.
  const noteData = NoteData.create('n', undefined, [new Note({ beat: 0, pitch: Pitch.C3, velocity: 1 })])
  return new Track({ id: 't', type, nameExplicit: '', transcriptVisible: false }).updateRegions([
    notes().copy({ noteData }),
  ])
}
const [melody, beat] = [trackOf(TrackType.keyboard), trackOf(TrackType.drums)]
const inD = Project.empty.copy({ key: MusicKey.getByShortName('D'), ownBpm: 97 })

// The 120 is the tempo of the empty project. A loop tempo of 0 leaves it in force, and a track of
// either kind pins it.
test.each([
  ['an empty song takes both', Project.empty, [], 100, 100, 'Am'],
  ['a loop without tempo gives none', Project.empty, [], 0, 120, 'Am'],
  ['a song with a beat keeps its tempo', Project.empty, [beat], 100, 120, 'Am'],
  ['notes are in C until somebody says otherwise', Project.empty, [melody], 100, 120, 'C'],
  ['a song with both keeps them', inD, [], 100, 97, 'D'],
])('%s', (_, project, tracks, loopBpm, bpm, key) => {
  const adopted = adoptTempoAndKey(project, tracks, loopNamed('', { bpm: loopBpm }))
  expect([adopted.bpm, adopted.key?.shortName]).toEqual([bpm, key])
})
