/*
 * Composes the loops of four packs. In each, chords and patterns are first turned into notes, and
 * the list at the end gives these notes to presets through the pack, which adds theme, tempo, key
 * and styles. Many notes are used twice, in a loop of their own and in the pack's original, so a
 * changed pattern is heard in both. All of it is worked out once, when the module loads.
 */
import { doubled, pack, withTops } from './LoopDraft.ts'
import { arpeggio, bass, beat, comp, tune } from './playing.ts'
import { strum } from './strumming.ts'

/**
 * Given as the last argument, which the pack spreads over its draft. Loops without it, such as the
 * horns, the scratch guitar and the originals, come as audio.
 */
const notes = { isNotes: true }
/** Straight drums go with everything, and so are offered first; the rest is best heard in its own pack. */
const newNotes = { ...notes, isNew: true }

/** Two chords with a raised sixth step, and sixteenths that lean. */
const change = pack('Loose Change', 104, ['rnb', 'hip hop', 'funk'], 'Em')
/**
 * Drums, bass, guitar, keys, horns and flute share this feel; with a swing of their own,
 * sixteenths that belong together would fall apart.
 */
const greasy = { swing: 0.16, loose: 0.009 }
/**
 * Four chords for the four bars that a pack gives its loops by default. Bass, guitar, keys and
 * horns follow this string, but the flute's tune is written out note by note and has to be fitted
 * by hand if a chord changes.
 */
const changeChords = 'Em9 A13 Em9 A13'
/**
 * Sixteen signs make a bar and | parts the bars. Each bar has to keep that count, or its pad gets
 * out of step with the others. The fill gives other bars to the snare and the kick alone.
 */
const changeDrums = beat(
  {
    kick: 'x.....x..ox.....|x..o......x..x..',
    snare: '....X..:.:..X..:|....X..:.:.:X.:.',
    closedHat: 'X,x,X,x,X,x,X,x,|X,x,X,x,X,x,X,..',
    openHat: '................|..............x.',
    tambourine: '....o.......o...',
  },
  { ...greasy, fill: { snare: '....X..:.oxoX.xX', kick: 'x..o......x.....' } },
)
const changeBass = bass(changeChords, 'R..x8.x.R.7.x5.r|R..x.r8.x.R.5./.', {
  ...greasy,
  lowest: 28,
  short: 0.72,
  late: 0.012,
})
/**
 * In the original this stands on the left at 0.2, with the keys opposite at 0.7.
 */
const changeGuitar = strum(changeChords, 'm.d.m.um..u.d.mu|m.d.m.um..u.mumu', { ...greasy, across: 0.09 })
const changeKeys = comp(changeChords, 'x---..o-..x-....|x--..o..o-..T-T-', { ...greasy, centre: 62 })
/**
 * Three voices around 67, while the keys play the same chords around 62, which keeps the two from
 * covering each other.
 */
const changeHorns = comp(changeChords, 'X-............ox|X-.....x.X-.....', {
  ...greasy,
  centre: 67,
  voices: 3,
  short: 0.7,
})

/** A tango that went to a club: half-time drums, and the minor key's own dominant. */
const curtain = pack('Red Curtain', 134, ['hip hop', 'pop', 'tango'], 'Dm')
/**
 * A7 comes last and so leads back to Dm when the loop goes round. The violin's Db4 in that bar is
 * its C sharp, spelt as a flat like the other black keys in these tunes.
 */
const curtainChords = 'Dm Bb Gm6 A7'
/**
 * Snare and clap share the ninth sign, which is the third beat: 8 / 4 + 1 = 3. One stroke a bar,
 * instead of two on the second and fourth beats, is what makes it half-time.
 */
const curtainDrums = beat(
  {
    kick: 'x.....x...x.....|x.....x.......x.',
    snare: '........X.......',
    clap: '........x.......',
    rim: '......o.......,.|...,......o...,.',
    closedHat: 'x.o.x.o.x.o.x.3.|x.o.x.2.x.o.x.o.',
  },
  { loose: 0.005, fill: { snare: '........X...o.xX', closedHat: 'x.o.x.o.x.3.4...' } },
)
const curtainBass = bass(curtainChords, 'R-----r---5-----|R-----8---5-r-/-', { lowest: 33, short: 0.98 })
/**
 * A function and not notes, since `doubled` plays it twice, with the seeds 1 and 3, for left and
 * right. In the original, its -4 decibels become -4.5 for the left take and -3.5 for the right.
 */
const curtainGuitar = (seed: number) =>
  strum(curtainChords, 'b-----d---u-d---|b-----d---u-D-u-', { across: 0.1, loose: 0.012, seed })

/** Half as slow as it counts, twice as bright. */
const lantern = pack('Paper Lantern', 150, ['edm', 'pop', 'future bass'], 'Ab')
const lanternChords = 'Dbmaj9 Eb Fm7 Ab'
/**
 * The crash is written out for all four bars so that it sounds only at the start of the loop; a
 * single bar, as the snare has, stands for each of them. At 150 beats a minute a bar lasts 1.6
 * seconds, and so does the way from snare to snare.
 */
const lanternDrums = beat(
  {
    kick: 'X.....x....x....|X.....x...x.....',
    snare: '........X.......',
    clap: '........X.......',
    closedHat: 'x.o.x.o.x.o.x.o.|x.o.x.3.x.o.4.2.',
    crash: 'o...............|................|................|................',
  },
  { fill: { snare: '........X...xxXX', closedHat: 'x.o.x.o.x.......' } },
)
const lanternSaws = comp(lanternChords, 'X--.X--.X-X-..X-|X--.X--...X-X-X-', {
  centre: 65,
  voices: 5,
  short: 0.9,
})
/**
 * Strikes at the same sixteenths as lanternSaws in both bars. Whoever moves a stroke in one
 * pattern has to move it in the other, or the big chords lose their bass.
 */
const lanternBass = bass(lanternChords, 'R--.R--.R-R-..R-|R--.R--...R-R-5-', { lowest: 29, short: 0.9 })

/** Two chords until the sun is up. */
const roof = pack('Glass Roof', 122, ['edm', 'house'], 'Bm')
/**
 * A feel to be spread into options, not the number called `late` that changeBass and the tunes
 * take.
 */
const late = { swing: 0.14, loose: 0.006 }
/**
 * Two bars for each chord. The Sunrise loop writes out its own simpler chords in the list, so a
 * change here has to be made there too.
 */
const roofChords = 'Bm9 Bm9 Gmaj9 Gmaj9'
/**
 * In the fill, the kick stops after the third beat and leaves the last one to the rim.
 */
const roofDrums = beat(
  {
    kick: 'X...X...X...X...',
    clap: '....x.......x...|....x.......x..,',
    closedHat: 'X,o,X,o,X,o,X,o,',
    openHat: '..X...X...X...X.',
    rim: '...o..,...o..o..|...o..,..o...o..',
    tambourine: 'o,xoo,xoo,xoo,xo',
  },
  { ...late, fill: { kick: 'X...X...X.......', rim: '...o..o..o.o.oxo' } },
)
/**
 * Without kick or clap, so that it can lie over another beat. In the original it joins roofDrums
 * on the same preset; its own seed keeps the two from being loose in the same way.
 */
const roofTops = beat(
  {
    closedHat: 'xoXoxoXoxoXoxoXo',
    openHat: '..X...X...X...X.|..X...X...X...Xo',
    tambourine: 'o.xo..xo..xo..xo',
  },
  { ...late, seed: 6 },
)
/**
 * Both bars begin with three rests, which leaves the first beat to the kick.
 */
const roofBass = bass(roofChords, '...R--r-..R-8-..|...R--r-.R--5-r-', { ...late, lowest: 31, short: 0.85 })
const roofKeys = comp(roofChords, 'x--..o-...x-....|..x-..o-..x--...', { ...late, centre: 64, short: 0.9 })
/**
 * Heard only in the original; it has no loop of its own.
 */
const roofStrings = comp(roofChords, 'x---------------|o-----------x-o-', { ...late, centre: 74, voices: 3 })
/**
 * Falls on the same beats as the clap in roofDrums, but is played by another kit, so that the
 * original has two sounds on each.
 */
const roofSnaps = beat({ clap: '....x.......x...' }, late)

/**
 * Volumes only weigh the parts of a loop against each other; how loud the whole should be follows
 * from its tags in gainOf. Drums carry both 'beats' and 'drums' and aim at -17, as 'beats' stands
 * first there, while the percussion of Tops has only 'drums' and aims at -21.
 */
export const funkAndNight = [
  change.drums('Drums', 'Studio Kit', changeDrums, newNotes),
  change.one('Bass', 'bass', 'Finger Bass', changeBass, notes),
  change.one('Scratch Guitar', 'guitar', 'Muted Groove', changeGuitar),
  change.one('Horns', 'synth', 'Brass Section', changeHorns),
  change.one('Suitcase', 'piano', 'Tine Suitcase', changeKeys, notes),
  change.one(
    'Flute',
    'synth',
    'Flute',
    tune(
      `/0.5 B3/0.5 D4/0.25, E4/0.75' /0.5 Gb4/0.25 E4/0.25, D4/1  Db4/0.75 B3/0.25, Db4/0.5 E4/1 /1.5
      /0.5 G4/0.5' Gb4/0.25, E4/0.75 D4/0.5 E4/0.5, B3/1  Db4/0.5 E4/0.25, Gb4/1.25' E4/0.5 Db4/0.5, /1`,
      { ...greasy, late: 0.015 },
    ),
    notes,
  ),
  change.song('Original', [
    { preset: 'Studio Kit', notes: changeDrums },
    { preset: 'Finger Bass', notes: changeBass, volume: -1 },
    { preset: 'Muted Groove', notes: changeGuitar, volume: -5, pan: 0.2 },
    { preset: 'Tine Suitcase', notes: changeKeys, volume: -7, pan: 0.7 },
    { preset: 'Brass Section', notes: changeHorns, volume: -7 },
  ]),

  curtain.drums('Half-Time Drums', 'Trap Essentials', curtainDrums, newNotes),
  curtain.one('808', 'bass', 'Long 808', curtainBass, notes),
  curtain.together('Nylon', 'guitar', doubled('Bossa Afternoon', curtainGuitar)),
  curtain.one(
    'Violin',
    'synth',
    'Violin',
    tune(
      `A3/1.5 Bb3/0.5, A3/1 F3/1,  D4/1.5' C4/0.5, Bb3/1 /1  G3/1 A3/0.5, Bb3/0.5 E4/1.5' D4/0.5,  Db4/1.5 D4/0.5, E4/1' A3/1,`,
      { loose: 0.012, late: 0.02 },
    ),
  ),
  curtain.one(
    'Accordion',
    'piano',
    'Street Accordion',
    comp(curtainChords, 'x-..x-.x..x-x-..|x-..x-.x..x---..', { centre: 65, voices: 3, short: 0.65 }),
  ),
  curtain.one(
    'Plucked Strings',
    'synth',
    'Pizzicato',
    arpeggio(curtainChords, '0...2.1.3...2.1.|0...2.3.4...3.2.', { centre: 67, short: 0.6 }),
    notes,
  ),
  curtain.song('Original', [
    { preset: 'Trap Essentials', notes: curtainDrums },
    { preset: 'Long 808', notes: curtainBass, volume: -2 },
    ...doubled('Bossa Afternoon', curtainGuitar, -4),
  ]),

  lantern.drums('Half-Time Drums', 'Peak Time', lanternDrums, newNotes),
  lantern.one('Big Chords', 'synth', 'Festival Saw', lanternSaws, notes),
  lantern.one('Bass', 'bass', 'Thick Analog', lanternBass),
  lantern.one(
    'Pluck',
    'synth',
    'Sidechain Candy',
    arpeggio(lanternChords, '4.3.2.4.3.2.3.5.', { centre: 72, short: 0.6 }),
    notes,
  ),
  lantern.one(
    'Bells',
    'synth',
    'Frosted Bells',
    tune(`Ab3/1.5 C4/1.5 Eb4/1  G4/2' Eb4/1, Bb3/1  Ab3/1.5 C4/1.5 Eb4/1  C4/2 Bb3/1, Eb4/1`),
  ),
  lantern.song('Original', [
    { preset: 'Peak Time', notes: lanternDrums },
    { preset: 'Festival Saw', notes: lanternSaws, volume: -3 },
    { preset: 'Thick Analog', notes: lanternBass, volume: -4 },
  ]),

  roof.drums('Drums', 'House Foundation', roofDrums, newNotes),
  roof.percussion('Tops', 'House Foundation', roofTops),
  roof.one('Bass', 'bass', 'Rubber Line', roofBass, notes),
  roof.one('Velour Chords', 'piano', 'Velour Keys', roofKeys, notes),
  roof.one(
    'Marimba',
    'synth',
    'Marimba',
    arpeggio(roofChords, '0..2..3.1..4..2.|0..2..3.1.4.3.2.', { ...late, centre: 69, voices: 4, short: 0.5 }),
    notes,
  ),
  roof.one(
    'Sunrise',
    'synth',
    'Slow Sunrise',
    comp('Bm7 Bm7 Gmaj7 Gmaj7', 'x---------------', { centre: 62 }),
  ),
  roof.song('Original', [
    ...withTops('House Foundation', roofDrums, -3),
    { preset: 'House Foundation', notes: roofTops, volume: -2 },
    { preset: 'Rubber Line', notes: roofBass, volume: -2 },
    { preset: 'Velour Keys', notes: roofKeys, volume: -4 },
    { preset: 'Disco Velvet', notes: roofStrings, volume: -4 },
    { preset: 'Trap Essentials', notes: roofSnaps, volume: 2 },
  ]),
]
