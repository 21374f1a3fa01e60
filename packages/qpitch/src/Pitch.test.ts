/*
 * Checks the table of pitches, the reading of names, MIDI lookups and transposition. Pitches are
 * shared objects, so `toBe` also proves that a lookup gives the very constant and not an equal
 * copy.
 */
import { describe, expect, test } from 'vitest'
import { Pitch } from './Pitch.ts'
import { PitchClass } from './PitchClass.ts'

test('the constants', () => {
  // Eleven octaves of 21 names make 231; Cb-2 falls below MIDI 0 and seven names from G#8 to B#8
  // lie above 127, which leaves 223.
  expect(Pitch.all).toHaveLength(223)
  expect(Pitch.all.slice(0, 4).concat(Pitch.all.slice(-3)).join(' ')).toBe('C-2 C#-2 Db-2 D-2 F#8 Gb8 G8')
  expect(Pitch.C3).toMatchObject({ midiPitch: 60, octave: 3, frequency: 261.6255653005986 })
  expect(Pitch.A3).toMatchObject({ midiPitch: 69, frequency: 440 })
  // The octave is the written one: Cb0 is 0 - 1 + 24 = 23, the same as B-1, and B#7 is 84 + 12 +
  // 24 = 120.
  expect([Pitch.CM2, Pitch.G8, Pitch.Cb0, Pitch.BM1, Pitch.BS7].map((pitch) => pitch.midiPitch)).toEqual([
    0, 127, 23, 23, 120,
  ])
  expect([Pitch.LOWEST, Pitch.HIGHEST]).toEqual([Pitch.CM2, Pitch.G8])
})

test('every pitch is read back from both of its texts', () => {
  for (const pitch of Pitch.all) {
    expect(Pitch.getByName(pitch.toString())).toBe(pitch)
    expect(Pitch.getByName(pitch.toStringNoDash())).toBe(pitch)
  }
  expect([Pitch.BbM1.toString(), Pitch.BbM1.toStringNoDash()]).toEqual(['Bb-1', 'BbM1'])
  // The "S" spelling is not a key of the name map, so this text takes the path through the regular
  // expression.
  expect(Pitch.getByName('CS4')).toBe(Pitch.CS4)
})

test.each([
  ['H3', 'not a pitch: H3'],
  ['c3', 'not a pitch: c3'],
  ['C10', 'not a pitch: C10'],
  ['C', 'not a pitch: C'],
  ['C9', 'No such pitch: C9'],
  ['A8', 'No such pitch: A8'],
  ['CbM2', 'No such pitch: Cb-2'],
])('"%s" is refused', (text, message) => {
  // A text that does not fit the pattern is a syntax error; one that fits but lies outside the
  // range, such as C9, fails in the lookup.
  expect(() => Pitch.getByName(text)).toThrow(message)
})

describe('MIDI numbers', () => {
  test('give naturals where there are any, else flats', () => {
    expect([60, 61, 64, 65, 66, 70].map(Pitch.fromMidi).join(' ')).toBe('C3 Db3 E3 F3 Gb3 Bb3')
    for (let midiPitch = 0; midiPitch <= 127; midiPitch++) {
      const twins = Pitch.getTwinsByMidiPitch(midiPitch)
      expect(twins).toContain(Pitch.fromMidi(midiPitch))
      expect(twins?.every((pitch) => pitch.midiPitch === midiPitch)).toBe(true)
    }
    expect(Pitch.CS3.getNaturalOrFlatTwin()).toBe(Pitch.Db3)
    // Twins come in the order of `Pitch.all`, octave by octave, so B#2 precedes C3.
    expect(Pitch.BS2.getTwins()).toEqual([Pitch.BS2, Pitch.C3])
  })

  test.each([-1, 128, 60.5, Number.NaN])('%d is refused', (midiPitch) => {
    expect(() => Pitch.fromMidi(midiPitch)).toThrow(`No such pitch: ${midiPitch}`)
    expect(Pitch.getTwinsByMidiPitch(midiPitch)).toBeUndefined()
  })
})

test('transposing keeps the spelling over whole octaves only', () => {
  expect(Pitch.CS3.transpose(0)).toBe(Pitch.CS3)
  expect(Pitch.CS3.transpose(12)).toBe(Pitch.CS4)
  expect(Pitch.ES2.transpose(-24)).toBe(Pitch.ES0)
  expect(Pitch.CS3.transpose(2)).toBe(Pitch.Eb3)
  expect(Pitch.BS2.transpose(1)).toBe(Pitch.Db3)
  expect(() => Pitch.G8.transpose(1)).toThrow('No such pitch: 128')
  // A whole octave is looked up by name, so the message names A8, where the single semitone above
  // reports the MIDI number 128.
  expect(() => Pitch.A7.transpose(12)).toThrow('No such pitch: A8')
  expect(Pitch.G8.transposeClamped(5)).toBe(Pitch.G8)
  expect(Pitch.CM2.transposeClamped(-3)).toBe(Pitch.CM2)
  expect(Pitch.C3.distanceTo(Pitch.A3)).toBe(9)
  expect(Pitch.get(PitchClass.get('A'), 3)).toBe(Pitch.A3)
})
