/*
 * Composes the hip hop loops of four packs, each with its own tempo. Rhythms are written as text,
 * one sign for a sixteenth and an upright line between bars, and the functions of playing.ts turn
 * them into notes. A pack's methods then join those notes to presets by name. Parts that are heard
 * both alone and in a song are constants, so a change to one changes both loops. Presets are
 * looked up and loudness is set later, in levelLoop.
 */
import { pack } from './LoopDraft.ts'
import { arpeggio, bass, beat, comp, tune } from './playing.ts'

/**
 * For a draft with `isNotes`, levelLoop moves a note to the nearest quarter of a beat if it is
 * less than 0.02 away: 1.015 becomes 1, while 1.03 stays. It also lets the gain be 6 at most.
 */
const notes = { isNotes: true }

/** Trap: the hats run, the snare waits for the third beat. */
const bus = pack('Night Bus', 140, ['hip hop'])
const busDrums = beat(
  {
    kick: 'x.....x...x.....|x..x......x...x.',
    snare: '........X.......',
    second: '........o.......',
    closedHat: 'x.o.x.o.x.o.x2o.|x.o.x.3.x.o.x.4.',
    openHat: '..............o.|................',
  },
  { fill: { snare: '........X..,..ox', closedHat: 'x.o.x.o.x.^.4.2.' } },
)
/**
 * With 28 as the lowest pitch, rootOf finds F at 29, G at 31, A at 33 and C at 36. From 30 on, F
 * would jump up to 41, above all the others.
 */
const busSub = bass('Am F C G', 'R-----r---5-----|R--R------r---<-', { lowest: 28, short: 0.98 })
const busBells = arpeggio('Am F C G', '0-..2-..4-..3-..|5-..4-..2-..3-2-', { centre: 74 })

/** Drill: the kicks slide around a snare that comes late in every second bar. */
const roof = pack('Rooftop', 142, ['hip hop'])
/**
 * Counted from zero, the snare is on step 8 of the first bar and step 12 of the second, which are
 * beats 2 and 3. The second bar has no kick on its first step.
 */
const roofDrums = beat(
  {
    kick: 'x.....x...x.....|..x...x.........',
    snare: '........X.......|............X...',
    closedHat: 'x..o..x.x..o..x.|x..o..x.x..3..x.',
    rim: '......,.....,...|..,.............',
  },
  { fill: { snare: '........X.....xo', openHat: 'o...............' } },
)

/** Boom bap: behind the beat, with a swinging hat and ghosts on the snare. */
const crate = pack('Dusty Crate', 88, ['hip hop'])
/**
 * Every loop of this pack spreads these values into its options, so that drums, bass and keys
 * swing by the same amount. Changed for one part alone, its offbeats would no longer meet those of
 * the others.
 */
const lazy = { swing: 0.22, loose: 0.014 }
const crateDrums = beat(
  {
    kick: 'x......o..x.....|x..o...o..xo....',
    snare: '....X..,....X...|....X..,.,..X..,',
    closedHat: 'x.o.x.o.x.o.x.o.|x.o.x.o.x.oox.o.',
  },
  { ...lazy, fill: { kick: 'x......o..x...x.', snare: '....X..,.,..X.xo' } },
)
/**
 * All four names are in the shared families, so progression checks their order too: Am7 may open,
 * but Em7 may stand in the fourth bar only.
 */
const crateKeys = comp('Am7 Dm7 Cmaj7 Em7', 'x-----..o---....|x---..o-----o-..', { ...lazy, centre: 62 })
/**
 * These chords have four notes each, so degreeOf finds a real seventh, 10 semitones up in Am7 and
 * 11 in Cmaj7. For a plain triad it would fall back to the fifth.
 */
const crateBass = bass('Am7 Dm7 Cmaj7 Em7', 'R--.r---..5-7-..|R--.r---..8-5-<-', lazy)

/** Lo-fi: slower still, and as if heard from the next room. */
const window_ = pack('Rainy Window', 76, ['hip hop', 'rnb'])
const sleepy = { swing: 0.2, loose: 0.016 }

/**
 * The lengths in a tune must fill its bars, rests included: those of the whistle add up to 16
 * beats, four bars of four. Volumes in a song only balance its parts, as levelLoop adds one gain
 * to them all.
 */
export const hipHop = [
  bus.drums('Drums', 'Trap Essentials', busDrums, notes),
  bus.drums(
    'Rolling Hats',
    'Trap Essentials',
    beat(
      {
        kick: 'x.........x..x..|x.....x..x......',
        snare: '........X.......',
        clap: '........x.......',
        closedHat: 'x.x.x.3.x.x.x.2.|x.x.4.x.x.x.3.2.',
      },
      { seed: 3, fill: { closedHat: 'x.x.4.x.^...4...', openHat: '............x...' } },
    ),
  ),
  bus.one('808', 'bass', 'Long 808', busSub, notes),
  bus.one('Bells', 'synth', 'Raindrops', busBells),
  bus.one(
    'Piano',
    'piano',
    'Moonlit Hall',
    comp('Am F C G', 'x---------------|x-------o-------', { centre: 64, voices: 3 }),
  ),
  bus.one(
    'Whistle',
    'synth',
    'Sine Diary',
    tune('E4/1.5 D4/0.5 C4/1 A3/1 C4/1.5 A3/0.5 D4/2 E4/1.5 G4/0.5 E4/1 D4/1 D4/1 B3/1 /2', { seed: 5 }),
    notes,
  ),
  bus.song(
    'Original',
    [
      { preset: 'Trap Essentials', notes: busDrums },
      { preset: 'Long 808', notes: busSub, volume: -1 },
      { preset: 'Raindrops', notes: busBells, volume: -5 },
      { preset: 'Warm Blanket', notes: comp('Am F C G', 'x---------------', { centre: 58 }), volume: -9 },
    ],
    { isNew: true },
  ),

  roof.drums('Drill Drums', 'Trap Essentials', roofDrums, notes),
  roof.one(
    'Sliding 808',
    'bass',
    'Drill Slide',
    bass('Am F C G', 'R-------..r-8---|R-----5-R---<---', { lowest: 28, short: 1.08 }),
    notes,
  ),
  roof.one(
    'Strings',
    'synth',
    'Tape Strings',
    comp('Am F C G', 'x-.x-.x-x-.x-.x-', { centre: 67, voices: 3, short: 0.7 }),
  ),
  roof.one('Dark Keys', 'piano', 'Cassette Piano', arpeggio('Am F C G', '2-.1-.0-2-.3-.2-', { centre: 67 })),

  crate.drums('Beat', 'Boom Bap Crate', crateDrums, notes),
  crate.drums(
    'Breaks',
    'Boom Bap Crate',
    beat(
      {
        kick: 'x.x.......xx....|x.x....x..x.....',
        snare: '....X..,.o..X...|....X..,....X.o.',
        closedHat: 'xoxoxoxoxoxoxoxo',
        openHat: '..............x.|................',
      },
      { ...lazy, seed: 7, fill: { snare: '....X..o.ox.XoXX', kick: 'x.x.......x.....' } },
    ),
  ),
  crate.one('Bass', 'bass', 'Upright Walk', crateBass),
  crate.one('Keys', 'piano', 'Velvet Soul', crateKeys, notes),
  crate.one(
    'Guitar Chop',
    'guitar',
    'Jazz Archtop',
    comp('Am7 Dm7 Cmaj7 Em7', '..x-....o-..x-..|..x-..o-....T-T-', { ...lazy, centre: 60, strum: 0.03 }),
  ),
  crate.one(
    'Sax',
    'synth',
    'Tenor Sax',
    tune(
      '/1 E3/0.5 G3/0.5 A3/1.5 G3/0.5 A3/0.75 C4/0.25 D4/1.5 C4/0.5 A3/1 E3/1 G3/0.5 A3/1.5 /1 G3/0.5 E3/0.5 D3/1 E3/2',
      lazy,
    ),
    { isNew: true },
  ),
  crate.song('Original', [
    { preset: 'Boom Bap Crate', notes: crateDrums },
    { preset: 'Upright Walk', notes: crateBass, volume: -2 },
    { preset: 'Velvet Soul', notes: crateKeys, volume: -4 },
  ]),

  window_.drums(
    'Sleepy Drums',
    'Lo-Fi Dust',
    beat(
      {
        kick: 'x.....o.x.......|x.....o..ox.....',
        snare: '....x.......x...',
        closedHat: 'o.,.o.,.o.,.o.,.',
        rim: '..........,.....',
      },
      { ...sleepy, fill: { snare: '....x.......x..,', closedHat: 'o.,.o.,.o.,.o...' } },
    ),
  ),
  window_.one(
    'Felt Piano',
    'piano',
    'Felt & Dust',
    comp('Fmaj7 Dm7 Am7 Em7', 'b-x-----..T-----|b-x---T---..o---', { ...sleepy, centre: 65 }),
    notes,
  ),
  window_.one(
    'Nylon',
    'guitar',
    'Bossa Afternoon',
    arpeggio('Fmaj7 Dm7 Am7 Em7', '0-2-1-3-2-4-3-2-', { ...sleepy, centre: 60, voices: 4 }),
  ),
  window_.one('Soft Bass', 'bass', 'Fretless Glide', bass('Fmaj7 Dm7 Am7 Em7', 'R-------..r-5---', sleepy)),
]
