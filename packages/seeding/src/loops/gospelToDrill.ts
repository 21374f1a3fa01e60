/*
 * Composes three packs: a slow shuffle, a house beat and a drill. Each has a string of chords that
 * its accompanying parts follow, and drums written pad by pad; the list at the end pairs the notes
 * with presets and mixes some of them into an original. The feel of a pack is kept in one object
 * where its parts share one, so that they stay together.
 */
import { doubled, pack, withTops } from './LoopDraft.ts'
import { arpeggio, bass, beat, comp, tune } from './playing.ts'
import { strum } from './strumming.ts'

/**
 * The slow drums of Sunday Coat take this instead of newNotes, being a shuffle and not straight.
 */
const notes = { isNotes: true }
/** Straight drums go with everything, and so are offered first; the rest is best heard in its own pack. */
const newNotes = { ...notes, isNew: true }

/** Gospel: dominants that lead from one chord into the next, all the way round. */
const coat = pack('Sunday Coat', 72, ['rnb', 'gospel', 'shuffle'], 'F', { metre: 'shuffle', bars: 8 })
/**
 * Metre and bars are told twice, above for the draft and here for the notes. Both must agree, or a
 * loop would claim another length than its notes have. Without `as const`, the metre would widen
 * to a plain string.
 */
const swaying = { metre: 'shuffle', bars: 8, loose: 0.014 } as const
/**
 * Eight chords for eight bars. A7 leads to Dm7, D7 to Gm7, and C9 at the end back to the first F.
 */
const coatChords = 'F A7 Dm7 Bb F D7 Gm7 C9'
/**
 * Twelve signs make a bar here, three to a beat. The loud snares on the fourth and tenth signs are
 * thus the second and fourth beats: 3 / 3 + 1 = 2 and 9 / 3 + 1 = 4.
 */
const coatDrums = beat(
  {
    kick: 'X....x......|X....xX....x',
    snare: '...X....:X.:|...X.:...X.:',
    closedHat: 'XoxXoxXoxXox',
    tambourine: 'o.xX.xo.xX.x',
  },
  { ...swaying, fill: { snare: '...X..,,oo,x', kick: 'X....x......', closedHat: 'XoxXox......' } },
)
const coatBass = bass(coatChords, 'R----r5--8-r|R----r7--5-/', { ...swaying, lowest: 29, late: 0.012 })
const coatPiano = comp(coatChords, 'B--x-oT--x-o|B--x-oo-xT-T', { ...swaying, centre: 65, short: 0.95 })
const coatOrgan = comp(coatChords, 'o-----------|o-----x-----', { ...swaying, centre: 67, voices: 3 })

/** Deep and unhurried, with a drum for a bass. */
const asphalt = pack('Warm Asphalt', 112, ['edm', 'pop', 'afro house'], 'Gm')
const rolling = { swing: 0.12, loose: 0.007 }
const asphaltChords = 'Gm9 Gm9 Ebmaj9 Dm7'
/**
 * The fill may bring in a pad that is silent otherwise: the floor tom runs up to the next bar
 * while the kick rests after its third beat.
 */
const asphaltDrums = beat(
  {
    kick: 'x...x...x...x...',
    clap: '....o.......o..,',
    rim: '...X..X...X.X...|...X..X...X..XX.',
    closedHat: 'xoXoxoXoxoXoxoXo',
    openHat: '..x.......x.....',
    tambourine: 'o.xoo.xoo.xoo.xo',
  },
  { ...rolling, fill: { kick: 'x...x...x.......', floorTom: '..........x..xxX' } },
)
const asphaltBass = bass(asphaltChords, 'R-.r--5-R-8-..5r|..R-r-.5R-8-7-5-', {
  ...rolling,
  lowest: 31,
  short: 0.8,
})
/**
 * None of these strokes falls on a beat, where the kick of asphaltDrums stands; one that is moved
 * there would hide behind it.
 */
const asphaltKeys = comp(asphaltChords, '..x-..x-...x-...|..x-..o-..x-..T-', {
  ...rolling,
  centre: 65,
  short: 0.85,
})

/**
 * The original gives these notes to two presets, Kalimba and Tropic Drop, both on the right, so a
 * change is heard in both and in the loop of its own.
 */
const asphaltKalimba = arpeggio(asphaltChords, '..3.4..2..3.4.5.|..3.4..2.5.4.3.2', {
  ...rolling,
  centre: 68,
  voices: 4,
})
const asphaltSnaps = beat({ clap: '....x.......x...' }, rolling)
/**
 * `loose` comes after the spread and so wins: 0.01 instead of 0.007, while the swing of 0.12
 * stays. The names are only those of the pads; which drums are heard is up to the Tabla preset.
 */
const asphaltHands = beat(
  {
    kick: 'x.....x...x.....',
    snare: '..o.x..o..o.x.o.',
    second: '...o......x...xo',
    closedHat: '.x.,.x.,.x.,.x.,',
  },
  { ...rolling, seed: 8, loose: 0.01 },
)

/** A second step that is only half a step: the coldest corner of the hall. */
const arcade = pack('Cold Arcade', 142, ['hip hop', 'drill'], 'F#m')
/**
 * Spelt with sharps, while the Bell's tune is spelt with flats: its Gb4 is the F sharp of these
 * chords.
 */
const arcadeChords = 'F#m G F#m Em7'
/**
 * The snare comes on the seventh and thirteenth signs, then on the seventh and fifteenth. Only the
 * thirteenth is on a beat, the fourth; the others pull against it.
 */
const arcadeDrums = beat(
  {
    kick: 'X.....x...x.....|..x...x...x..x..',
    snare: '......X.....X...|......X.......X.',
    closedHat: 'X.xX.xX.X.xX.3X.|X.xX.xX.X.x2.xX.',
    rim: '..........o.....|...o............',
  },
  { fill: { snare: '......X.....X.xX', openHat: 'X...............' } },
)
const arcadeBass = bass(arcadeChords, 'R-------..r-8---|R-----8-..R-5-/-', { lowest: 30, short: 1.06 })
const arcadePiano = arpeggio(arcadeChords, '0-.2-.3-2-.1-.2-|4-.3-.2-1-.2-.0-', { centre: 68, short: 1.1 })

/**
 * One stroke held through the bar, so that each chord sounds once.
 */
const arcadeStrings = comp(arcadeChords, 'x---------------', { centre: 66, voices: 3 })

/**
 * withTops parts a kit in two: for Sunday Coat, 4 and -1 put hats and tambourine at 3 decibels and
 * the other drums at -1. The choir is tagged 'vocals', for which gainOf has a goal of its own.
 */
export const gospelToDrill = [
  coat.drums('Slow Drums', 'Studio Kit', coatDrums, notes),
  coat.one('Piano', 'piano', 'Chart Piano', coatPiano),
  coat.one('Organ', 'piano', 'Sunday Slow', coatOrgan),
  coat.one('Bass', 'bass', 'Motor Town', coatBass, notes),
  coat.together(
    'Guitar',
    'guitar',
    doubled('Clean Sparkle', (seed) =>
      strum(coatChords, '...d-u...d-.|...d-u..ud-u', { ...swaying, seed, across: 0.06 }),
    ),
  ),
  coat.one(
    'Choir',
    'vocals',
    'Full Choir',
    comp(coatChords, 'x-----------|x-----x--x--', { ...swaying, centre: 67, voices: 3 }),
  ),
  coat.song('Original', [
    ...withTops('Studio Kit', coatDrums, 4, -1),
    { preset: 'Motor Town', notes: coatBass, volume: -2 },
    { preset: 'Chart Piano', notes: coatPiano, volume: -4 },
    { preset: 'Sunday Slow', notes: coatOrgan, volume: -9 },
  ]),

  asphalt.drums('Drums', 'House Foundation', asphaltDrums, newNotes),
  asphalt.one('Drum Bass', 'bass', 'Wooden Pulse', asphaltBass),
  asphalt.one('Suitcase', 'piano', 'Tine Suitcase', asphaltKeys, notes),
  asphalt.one('Kalimba', 'synth', 'Kalimba', asphaltKalimba, notes),
  asphalt.percussion('Hand Drums', 'Tabla', asphaltHands),
  asphalt.song('Original', [
    ...withTops('House Foundation', asphaltDrums, 1),
    { preset: 'Wooden Pulse', notes: asphaltBass, volume: -3 },
    { preset: 'Tine Suitcase', notes: asphaltKeys, volume: -6, pan: 0.35 },
    { preset: 'Kalimba', notes: asphaltKalimba, volume: -6, pan: 0.8 },
    { preset: 'Tropic Drop', notes: asphaltKalimba, volume: -3, pan: 0.7 },
    { preset: 'Trap Essentials', notes: asphaltSnaps, volume: 2 },
    { preset: 'Tabla', notes: asphaltHands, volume: -7, pan: 0.2 },
  ]),

  arcade.drums('Drill Drums', 'Trap Essentials', arcadeDrums, newNotes),
  arcade.one('Sliding 808', 'bass', 'Drill Slide', arcadeBass, notes),
  arcade.one('Piano', 'piano', 'Cassette Piano', arcadePiano),
  arcade.one('Strings', 'synth', 'Tremolo Tension', arcadeStrings),
  arcade.one(
    'Bell',
    'synth',
    'Bitter Bell',
    tune('Db4/1.5 D4/0.5, Db4/2 B3/1.5 D4/0.5, G4/2 Gb4/1.5 E4/0.5, Db4/2 B3/1 D4/1, G3/2'),
    notes,
  ),
  arcade.song('Original', [
    ...withTops('Trap Essentials', arcadeDrums, -3),
    { preset: 'Drill Slide', notes: arcadeBass, volume: -1 },
    { preset: 'Cassette Piano', notes: arcadePiano, volume: -4 },
    { preset: 'Tremolo Tension', notes: arcadeStrings, volume: -8 },
  ]),
]
