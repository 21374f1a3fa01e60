/*
 * Checks the pure functions behind the note editors: which pitches a scale offers, which scale
 * suits given notes, and where the cells of a region begin.
 */
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { TrackType } from '@quavella/qproject/TrackType'
import { expect, test } from 'vitest'
import { detectScale, drumIconNameForPitch, pitchesOf } from './note_scale.ts'
import { cellStartBeatsForRegion, sixteenthSequencerTemplate } from './sequencer_template.ts'

const key = (name: string) => MusicKey.getByShortName(name)
const names = (pitches: readonly Pitch[]) => pitches.map(String).join(' ')

// Octave 5 starts at MIDI pitch 60, here C3. G is semitone 7, above 6, so it is moved down by 12:
// 60 - 5 = 55, G2. The chromatic scale ignores the tonic and starts at C3 even in G.
test.each([
  ['pentatonic', 'C', 'C3 D3 E3 G3 A3'],
  ['diatonic', 'G', 'G2 A2 B2 C3 D3 E3 Gb3'],
  ['diatonic', 'Am', 'A2 B2 C3 D3 E3 F3 G3'],
  ['chromatic', 'G', 'C3 Db3 D3 Eb3 E3 F3 Gb3 G3 Ab3 A3 Bb3 B3'],
] as const)('an octave of %s in %s', (scale, musicKey, expected) =>
  expect(names(pitchesOf(scale, { musicKey: key(musicKey), octaves: 1, startOctave: 5 }))).toBe(expected),
)

test('the scale ends where the pitches do, and every drum has its picture', () => {
  const [lowest, ...others] = pitchesOf('diatonic', { musicKey: key('A') })
  // A lies 3 below C, so the first degrees, -3 and -1, are left out and the third, -3 + 4 = 1, is
  // the lowest.
  expect(lowest?.midiPitch).toBe(1)
  expect(others.at(-1)?.midiPitch).toBeLessThan(128)
  expect(pitchesOf('drum').map(drumIconNameForPitch)).not.toContain(undefined)
})

test('the narrowest scale that has all notes', () => {
  const detect = (pitches: string, type = TrackType.keyboard) => {
    const notes = pitches
      .split(' ')
      .map((name, beat) => new Note({ beat, pitch: Pitch.getByName(name), velocity: 1 }))
    return detectScale(undefined, notes, { type })
  }
  // Without a key C major counts. F is missing from its pentatonic scale, F# from the diatonic one
  // too.
  expect(['C3 E4 G5', 'C3 E4 G5 F1', 'C3 F#3'].map((pitches) => detect(pitches))).toEqual([
    'pentatonic',
    'diatonic',
    'chromatic',
  ])
  expect(detect('C1', TrackType.drums)).toBe('drum')
  expect(detectScale(undefined, [], { type: TrackType.keyboard })).toBe('pentatonic')
})

test('a region that begins beside the grid has a part of a cell first', () => {
  const cells = (offset: number, length: number) =>
    cellStartBeatsForRegion(sixteenthSequencerTemplate, offset, length)
  expect(cells(0, 1)).toEqual([0, 0.25, 0.5, 0.75])
  // Two whole cells fit, at 0.125 and 0.375; the part before them begins at 0.
  expect(cells(0.125, 0.5)).toEqual([0, 0.125, 0.375])
  expect(cells(0, 0.1)).toEqual([])
  expect(cells(0, 1e7).length).toBeLessThan(1e5)
})
