/*
 * Composes four packs outside the shared A minor and C major harmony, each with a key and a
 * progression of its own. The progression is written once for each pack and handed to bass, chords
 * and strumming alike, which keeps the parts in agreement. Options such as metre and looseness are
 * shared in the same way. The finished parts become single loops or, with volumes and places
 * between left and right, whole songs.
 */
import { doubled, pack, withTops } from './LoopDraft.ts'
import { arpeggio, bass, beat, comp, tune } from './playing.ts'
import { strum } from './strumming.ts'

/**
 * The tidying in levelLoop leaves triplets alone: a note at 0.667 is 0.083 away from 0.75, more
 * than the 0.02 that it moves.
 */
const notes = { isNotes: true }
/** Straight drums go with everything, and so are offered first; the rest is best heard in its own pack. */
const newNotes = { ...notes, isNew: true }

/** A small band at midnight: two, five, one, and the dominant that leads back. */
const blue = pack('Blue Hour', 128, ['rnb', 'jazz', 'swing'], 'Bb', { metre: 'shuffle' })
/**
 * `as const` keeps the metre the literal type 'shuffle'; without it the property would widen to
 * string. In this metre twelve steps make four beats, three to each.
 */
const club = { metre: 'shuffle', loose: 0.012 } as const
/**
 * None of these names is in the shared families, so progression checks only that the chords exist,
 * not their bars. Strumming needs more: it refuses a chord that it has no hand for, as the tests
 * show with F#.
 */
const blueChords = 'Cm9 F13 Bbmaj9 G7b9'
/**
 * The ride plays steps 0, 3, 5, 6, 9 and 11, which are beats 0, 1, 1.67, 2, 3 and 3.67. The pedal
 * closes on beats 1 and 3, between the stronger ones.
 */
const blueDrums = beat(
  {
    ride: 'x..o.ox..x.o',
    pedalHat: '...X.....X..',
    kick: 'o..o..o..o..',
    snare: '........o...|..,.....x..,',
  },
  { ...club, seed: 4, fill: { snare: '..,.,x.,,x.X', kick: 'o..o..o...x.', ride: 'x..x.ox..x..' } },
)
/**
 * The doubled backslash is a single sign in the string, so the first bar has its twelve steps.
 * Since 34 is itself a Bb, rootOf gives the home chord the lowest note there is; from 35 on it
 * would be 46.
 */
const blueBass = bass(blueChords, 'R..3..5..\\..|R..5..3..7./', {
  ...club,
  lowest: 34,
  short: 0.94,
  late: -0.01,
})
/**
 * Chords of more than four notes are voiced without their root, so Cm9 leaves Eb, G, Bb and D to
 * the hand and its C to the bass. The Ab of G7b9 is a half tone from the root in the bass, and the
 * tests let such a pair overlap for less than 0.75 of a beat.
 */
const bluePiano = comp(blueChords, 'x-...x-.....|..o-....x-.o', {
  ...club,
  centre: 63,
  short: 0.8,
  late: 0.015,
})

const blueGuitar = strum(blueChords, 'd-.D-.d-.D-.', { ...club, across: 0.045, late: 0.005 })

/** Blues in twelve-eight, with a dominant on every step. */
const porch = pack('Front Porch', 92, ['rock', 'blues', 'shuffle'], 'E', { metre: 'shuffle' })
const rocking = { metre: 'shuffle', loose: 0.012 } as const
const porchChords = 'E7 A7 E7 B7'
/**
 * The crash is written out for four bars because a pattern of one bar is repeated in the next: a
 * lone 'X...........' would crash on every first beat.
 */
const porchDrums = beat(
  {
    kick: 'x....ox.....|x....ox....o',
    snare: '..:X.:..:X.:',
    closedHat: 'X.oX.oX.oX.o',
    ride: 'o.,o.,o.,o.,',
    crash: 'X...........|............|............|............',
  },
  { ...rocking, fill: { snare: '..:X..xoxXXX', closedHat: 'x.ox........', kick: 'x....ox..x..' } },
)
/**
 * The lowest pitch is the E of the home chord: rootOf gives 28 for E7, 33 for A7 and 35 for B7.
 */
const porchBass = bass(porchChords, 'R.rR.r5.r6.r|R.rR.r8.r5./', { ...rocking, lowest: 28, short: 0.8 })
/**
 * A function of the seed, as `doubled` asks for the part in that form instead of finished notes,
 * and so its takes need not be alike.
 */
const porchGuitar = (seed: number) =>
  strum(porchChords, 'D-.m.uD-.m.u|D-.m.uD-ud-u', { ...rocking, seed, across: 0.08 })
const porchOrgan = comp(porchChords, 'o-----------|o-----x--x-x', { ...rocking, centre: 64, short: 0.95 })

/** Three beats to a bar, and a minor fourth step that darkens the meadow. */
const meadow = pack('Long Meadow', 104, ['pop', 'folk', 'waltz'], 'G', { metre: 'waltz', bars: 8 })
/**
 * The bars and the metre must agree with those given to the pack. levelLoop takes the length from
 * the draft, here 8 bars of 3 beats, or 24, and the tests refuse a note that starts at or after
 * the end.
 */
const strolling = { metre: 'waltz', bars: 8, loose: 0.012 } as const
/**
 * One chord for each of the eight bars. G, Cmaj7, Em7 and Am7 are shared names, but B7 is not, and
 * one such name is enough to lift the rule about bars from the whole progression.
 */
const meadowChords = 'G B7 Cmaj7 Cm6 G Em7 Am7 D7'
/**
 * Twelve steps here are three beats of four, not four beats of three as in a shuffle. A pattern
 * copied from one metre to the other has the right length and is accepted, but its rhythm changes:
 * step 4 is beat 1 here and beat 1.33 there.
 */
const meadowDrums = beat(
  {
    kick: 'X...........|X.........o.',
    snare: '....x...x.,.|....x..,x...',
    closedHat: 'X.o.X.o.X.o.',
    tambourine: '....,...o...',
  },
  { ...strolling, fill: { snare: '....x.,,x.xX', closedHat: 'X.o.X.o.....' } },
)
const meadowGuitar = (seed: number) =>
  strum(meadowChords, 'b---d---d-u-|b---d-u-d-u-', { ...strolling, seed, across: 0.09 })
const meadowBass = bass(meadowChords, 'R-------5---|R-------5-/-', { ...strolling, lowest: 28 })
const meadowPiano = arpeggio(meadowChords, '0-1-2-3-2-1-|0-1-3-4-3-2-', {
  ...strolling,
  centre: 64,
  voices: 3,
  short: 1.3,
})
const meadowBanjo = arpeggio(meadowChords, '..2.3.4.3.2.', { ...strolling, centre: 67, voices: 3 })

/** A major key with a flat seventh step, as on every long drive. */
const road = pack('Open Road', 112, ['rock', 'pop', 'folk'], 'D')
const driving = { loose: 0.01 }
/**
 * Without the D, which no family has, C in the second bar would be refused.
 */
const roadChords = 'D C G D'
/**
 * The end of the fill passes from drum to drum: snare on step 12, top tom on 13 and 14, floor tom
 * on 15. The hat stops after step 6, so these lines have to be changed together.
 */
const roadDrums = beat(
  {
    kick: 'x.......x.x.....|x......xx.x.....',
    snare: '....X..:....X...|....X..:.:..X..:',
    closedHat: 'X.o.X.o.X.o.X.o.',
    crash: 'x...............|................|................|................',
  },
  {
    ...driving,
    fill: {
      snare: '....X...X.xxX...',
      topTom: '.............Xx.',
      floorTom: '...............X',
      closedHat: 'X.o.X.o.........',
    },
  },
)
const roadBass = bass(roadChords, 'R---r.R.r.5.r.r.|R---r.R.r.5.8./.', { ...driving, short: 0.9 })
const roadAcoustic = (seed: number) =>
  strum(roadChords, 'D---d-u-m-u-D-u-|D---d-u-m-udD-uu', { ...driving, seed })
const roadElectric = strum(roadChords, 'D--m-.U-..D-m.u.|D--m-.U-..D-U-u.', {
  ...driving,
  seed: 4,
  across: 0.05,
})

/**
 * Thirds in the tunes are written as 0.6667 and 0.3333, so that each pair makes a whole beat and
 * the lines don't drift; the vibraphone comes to 16 beats. The cello has 24 for its eight bars,
 * and its Eb2 in the second is the third of B7.
 */
export const jazzAndFolk = [
  blue.drums('Ride & Ghosts', 'Jazz Club', blueDrums, notes),
  blue.drums(
    'Brushes',
    'Brushes',
    beat(
      { kick: 'o.....o.....', snare: ',.:o.:,.:o.:', pedalHat: '...x.....x..', ride: ',..,.,,..,.,' },
      { ...club, seed: 5, fill: { snare: ',.:o.:,:,o.,' } },
    ),
  ),
  blue.one('Walking Bass', 'bass', 'Upright Walk', blueBass),
  blue.one('Piano', 'piano', 'Studio Grand', bluePiano, notes),
  blue.one('Archtop', 'guitar', 'Jazz Archtop', blueGuitar),
  blue.one(
    'Vibes',
    'synth',
    'Vibraphone',
    tune(
      `/1 G3/0.6667 Bb3/0.3333, D4/0.6667 Eb4/0.3333, D4/1  C4/0.6667 A3/0.3333, D4/1.6667' /0.3333 C4/0.6667 A3/0.3333,
      Bb3/0.6667 A3/0.3333, F3/0.6667 D3/0.3333, F3/2  /0.6667 B3/0.3333, D4/0.6667 F4/0.3333, Ab4/1' G4/0.6667 F4/0.3333,`,
      club,
    ),
    notes,
  ),
  blue.one(
    'Sax',
    'synth',
    'Tenor Sax',
    tune(
      `/0.6667 C3/0.3333, Eb3/0.6667 G3/0.3333 Bb3/2'  A3/0.6667 G3/0.3333, F3/2 /1
      D3/0.6667 F3/0.3333, A3/0.6667 C4/0.3333, A3/2  Ab3/0.6667' G3/0.3333, F3/1 D3/1 B2/1`,
      { ...club, late: 0.03 },
    ),
  ),
  blue.one(
    'Hush',
    'vocals',
    'Soft Voices',
    comp('Cm7 F7 Bbmaj7 G7', 'x-----------', { ...club, centre: 65, voices: 3 }),
  ),
  blue.song('Original', [
    { preset: 'Jazz Club', notes: blueDrums },
    { preset: 'Upright Walk', notes: blueBass, volume: -1 },
    { preset: 'Studio Grand', notes: bluePiano, volume: -4, pan: 0.35 },
    { preset: 'Jazz Archtop', notes: blueGuitar, volume: -8, pan: 0.75 },
  ]),

  porch.drums('Shuffle', 'Studio Kit', porchDrums, notes),
  porch.one('Bass', 'bass', 'Finger Bass', porchBass, notes),
  porch.together('Strummed Electric', 'guitar', doubled('Clean Sparkle', porchGuitar)),
  porch.one(
    'Slow Burn',
    'guitar',
    'Blues Bite',
    tune(
      `/0.6667 B3/0.3333, D4/0.6667 E4/0.3333' D4/0.6667 B3/0.3333, G3/0.3333, E3/0.6667  G3/0.6667 A3/0.3333, B3/0.3333 A3/0.6667 G3/0.6667, E3/1.3333
      /0.6667 E4/0.3333' G4/0.6667' E4/0.3333 D4/0.6667 B3/0.3333, D4/1  B3/0.6667 A3/0.3333, Gb3/0.6667 A3/0.3333, B3/1 /1`,
      { ...rocking, late: 0.02 },
    ),
    notes,
  ),
  porch.one('Organ', 'piano', 'Gospel Drawbars', porchOrgan),
  porch.one(
    'Piano Triplets',
    'piano',
    'Chart Piano',
    comp(porchChords, 'x,,o,,x,,o,,|x,,o,,x,,oo,', { ...rocking, centre: 67, voices: 3, short: 0.75 }),
  ),
  porch.song('Original', [
    { preset: 'Studio Kit', notes: porchDrums },
    { preset: 'Finger Bass', notes: porchBass, volume: -2 },
    ...doubled('Clean Sparkle', porchGuitar, -6),
    { preset: 'Gospel Drawbars', notes: porchOrgan, volume: -9 },
  ]),

  meadow.drums('Drums', 'Studio Kit', meadowDrums, notes),
  meadow.together('Strummed Guitar', 'guitar', doubled('Campfire', meadowGuitar)),
  meadow.one('Bass', 'bass', 'Upright Walk', meadowBass),
  meadow.one('Piano', 'piano', 'Felt & Dust', meadowPiano, notes),
  meadow.one(
    'Cello',
    'synth',
    'Cello',
    tune(`D2/2 B1/1,  Eb2/3  E2/2 D2/1,  Eb2/3  D2/2 G2/1'  G2/2 E2/1,  C2/2 E2/1,  D2/2 Gb2/1,`, {
      ...strolling,
      late: 0.03,
    }),
  ),
  meadow.one(
    'Music Box',
    'synth',
    'Music Box',
    arpeggio(meadowChords, '4...3...2...|3...2.3.4...', { ...strolling, centre: 70, voices: 3 }),
  ),
  meadow.song('Original', [
    ...withTops('Studio Kit', meadowDrums, 6, -2),
    ...doubled('Campfire', meadowGuitar, -2),
    { preset: 'Upright Walk', notes: meadowBass, volume: -1 },
    { preset: 'Felt & Dust', notes: meadowPiano, volume: -6 },
    { preset: 'Banjo', notes: meadowBanjo, volume: -5, pan: 0.6 },
  ]),

  road.drums('Drums', 'Big Room', roadDrums, newNotes),
  road.together('Strummed Acoustic', 'guitar', doubled('Campfire', roadAcoustic)),
  road.one('Strummed Electric', 'guitar', 'Clean Sparkle', roadElectric),
  road.one('Bass', 'bass', 'Pick & Drive', roadBass, notes),
  road.one(
    'Organ',
    'piano',
    'Arena Rock',
    comp(roadChords, 'x---------------|x-------o-------', { centre: 62, voices: 3 }),
  ),
  road.one(
    'Lead',
    'guitar',
    'Blues Bite',
    tune(
      `/0.5 A3/0.5 D4/1' C4/0.5 A3/0.5, C4/1  G3/1.5 E3/0.5, G3/2
      /0.5 B3/0.5 D4/1' E4/0.5 D4/0.5, B3/1  A3/1 Gb3/0.5, E3/0.5, D3/2`,
      { loose: 0.012, late: 0.015 },
    ),
    notes,
  ),
  road.song('Original', [
    { preset: 'Big Room', notes: roadDrums },
    { preset: 'Pick & Drive', notes: roadBass, volume: -2 },
    ...doubled('Campfire', roadAcoustic, -4),
    { preset: 'Clean Sparkle', notes: roadElectric, volume: -7, pan: 0.7 },
  ]),
]
