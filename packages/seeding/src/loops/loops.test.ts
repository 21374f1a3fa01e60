/*
 * Checks the loops at three levels: the small players that turn patterns into notes, the finished
 * drafts of all packs, and the seed data as stored, together with its notices. Notes are read back
 * through NoteBlob, so the expectations are about beats and pitches and not about the text that
 * holds them. The last test measures with sound instead, sending noise through a mouth with a
 * known resonance.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import type { Notes } from '@quavella/qv_api_client/contract/content'
import { readSeed, seedFolder } from '@quavella/service/catalogue/Seed'
import { describe, expect, test } from 'vitest'
import { speechRate } from '../speaking.ts'
import { allLoops } from './allLoops.ts'
import type { LoopDraft } from './LoopDraft.ts'
import { throughMouth, whisper } from './mouth.ts'
import { bass, beat, beatsOfBar, comp } from './playing.ts'
import { strum } from './strumming.ts'

/** The format of loops that come as audio. */
const audio = 1

const read = (notes: Notes) =>
  NoteBlob.fromJson({ ...notes }).notes.map(({ beat, length, velocity, pitch }) => ({
    beat,
    end: beat + length,
    velocity,
    pitch: pitch.midiPitch,
  }))

describe('a strummed guitar', () => {
  // With no looseness, whatever time lies between the strings comes from the stroke itself.
  const still = { bars: 1, loose: 0 }

  // The pitches are in playing order: a stroke down climbs from 40 to 64, while a stroke up starts
  // at 64 and ends at 50, leaving out 40 and 47.
  test.each([
    ['down from the lowest string', 'D---------------', [40, 47, 50, 56, 59, 64]],
    ['up, without the low ones', 'u---------------', [64, 59, 56, 50]],
    ['one string', 'b---------------', [40]],
  ])('strikes its strings one after the other: %s', (_, pattern, expected) => {
    const notes = read(strum('E7', pattern, still))
    expect(notes.map(({ pitch }) => pitch)).toEqual(expected)
    const gaps = notes.slice(1).map(({ beat }, i) => beat - (notes[i]?.beat ?? 0))
    for (const gap of gaps) expect(gap).toBeGreaterThan(0.003)
  })

  test('damps them at once, and never strikes twice alike', () => {
    const notes = read(strum('E7', 'mmmm------------', still))
    expect(Math.max(...notes.map(({ beat, end }) => end - beat))).toBeLessThan(0.1)
    // Velocities may repeat now and then, but more than half of the notes must have one that
    // differs from the rest.
    expect(new Set(notes.map(({ velocity }) => velocity)).size).toBeGreaterThan(notes.length / 2)
  })
})

// Each pattern is one bar long and has to fill two, so the second half of the beats shows where
// the next bar starts: after 4 beats, or after 3 in a waltz. Two decimals are compared, as thirds
// are not exact.
test.each([
  ['common', 'X...X...X...X...', [0, 1, 2, 3, 4, 5, 6, 7]],
  ['waltz', 'X...X...X...', [0, 1, 2, 3, 4, 5]],
  ['shuffle', 'X.XX........', [0, 2 / 3, 1, 4, 4 + 2 / 3, 5]],
] as const)('a bar has the beats of its metre: %s', (metre, pattern, expected) => {
  const notes = read(beat({ kick: pattern }, { metre, bars: 2, loose: 0 }))
  expect(notes.map(({ beat }) => beat.toFixed(2))).toEqual(expected.map((beat) => beat.toFixed(2)))
})

// 'H7' fails because chordOf knows the letters A to G only. In 'F Am C G' every chord is a shared
// one, so the order counts, and Am is not in the family of the second bar.
test('what can’t be played is refused', () => {
  expect(() => beat({ kick: 'x...x...' })).toThrow('8 steps')
  expect(() => bass('H7', 'R---------------')).toThrow('no chord')
  expect(() => comp('F Am C G', 'x---------------')).toThrow('Am in bar 2')
  expect(() => strum('F#', 'D---------------')).toThrow('No hand')
})

/** Packs whose chords are their own; all others share theirs, and take a passing clash with each other. */
const ownPacks = Map.groupBy(
  Object.values(allLoops)
    .flat()
    .filter(({ key }) => !['', 'Am', 'C'].includes(key)),
  ({ key }) => key,
)
const isBass = ({ tags }: LoopDraft) => tags.includes('bass')

test.each([...ownPacks])('no note rubs against the bass of its pack: %s', (_, drafts) => {
  const lines = drafts.map((draft) => ({ draft, notes: draft.parts.flatMap(({ notes }) => read(notes)) }))
  const low = lines.filter(({ draft }) => isBass(draft))
  // With no bass in the pack, the loop below would find nothing to compare and pass.
  expect(low).not.toEqual([])
  for (const { draft, notes } of lines)
    for (const note of notes) {
      // A half tone above the bass counts in any octave: 56 over 43 is 13 apart, and 13 % 12 is 1.
      // The overlap is negative for notes that don't meet, which the 0 below takes care of.
      const rubbing = low
        .flatMap((line) => line.notes)
        .filter(({ pitch }) => note.pitch > pitch && (note.pitch - pitch) % 12 === 1)
        .map(({ beat, end }) => Math.min(end, note.end) - Math.max(beat, note.beat))
      // The name stands on both sides so that a failure tells which loop it was.
      expect([draft.name, Math.max(0, ...rubbing) < 0.75]).toEqual([draft.name, true])
      expect(note.beat).toBeLessThan(draft.bars * beatsOfBar(draft.metre))
    }
})

test('the notices name all loops in which recorded drums of others can be heard', () => {
  const { presets, loops } = readSeed()
  const notices = readFileSync(join(seedFolder, 'NOTICES.md'), 'utf8')
  const kits = /The instruments (.*) have recordings of the AVL Drumkits/
    .exec(notices)?.[1]
    ?.split(/, | and /)
  const players = presets.filter(({ sampledInstrumentId }) => kits?.includes(`${sampledInstrumentId}`))
  // Loops that come as notes are left out, even if they use one of these kits.
  const heard = loops.filter(
    ({ row: [, , format], parts }) =>
      format === audio && parts?.some(({ presetId }) => players.some(({ id }) => id === presetId)),
  )
  const named = /can be heard: (.*?)\. /.exec(notices)?.[1]?.split(/, | and /)
  // Names are sorted but not made unique, so two loops of the same name must be named twice.
  expect(named?.toSorted()).toEqual(heard.map(({ row: [, name] }) => name).toSorted())
})

test('a mouth shapes whatever breath goes through it', () => {
  const formant = 900
  // The strength of a single frequency, from its cosine and sine parts together, so that the phase
  // doesn't matter.
  const rings = (frequency: number) => (samples: Float32Array) => {
    let [re, im] = [0, 0]
    samples.forEach((sample, i) => {
      re += sample * Math.cos((2 * Math.PI * frequency * i) / speechRate)
      im += sample * Math.sin((2 * Math.PI * frequency * i) / speechRate)
    })
    return Math.hypot(re, im)
  }
  // Pulses that each ring at the formant, as in a vowel.
  const samples = Float32Array.from({ length: speechRate }, (_, i) => {
    const since = (i % 100) / speechRate
    return 0.3 * Math.exp(-500 * since) * Math.sin(2 * Math.PI * formant * since)
  })
  const breath = whisper(speechRate, 3)
  // The speech is held at half a second throughout, so one shape of the mouth acts on all of the
  // breath.
  const heard = throughMouth(breath, { samples, phones: [] }, () => 0.5)
  const near = (sound: Float32Array, middle: number) =>
    Array.from({ length: 21 }, (_, i) => rings(middle - 50 + 5 * i)(sound)).reduce((sum, x) => sum + x, 0)
  // Dividing by the breath itself leaves only what the mouth did to it. Each band sums 21
  // frequencies, from 50 below to 50 above, as noise at a single one is too uneven.
  const gain = (middle: number) => near(heard, middle) / near(breath, middle)
  expect(gain(formant)).toBeGreaterThan(4 * gain(3500))
})
