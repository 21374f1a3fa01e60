/*
 * Writes out rock and club packs as short texts of steps, chord names and notes, which the players
 * turn into timed notes and the packs into drafts of loops. A part that sounds both alone and in
 * its pack's song is held in a constant, so that the two stay the same; the others are written
 * where they are used. The constants are played as the module loads, so a bar with a wrong number
 * of steps throws on import. No feel here sets its bars, so the parts last the default four, which
 * makes 16 beats.
 */
import { doubled, pack } from './LoopDraft.ts'
import { arpeggio, bass, beat, comp, tune } from './playing.ts'
import { strum } from './strumming.ts'

/**
 * Handed over whole as the last argument of a draft. The `notes` keys inside the songs are
 * something else: the played notes of a part.
 */
const notes = { isNotes: true }

/** Rock from a garage with its door open. */
const garage = pack('Garage Door', 124, ['rock'])
/**
 * Looser than the 0.006 beats that humanize takes by default: 0.009 beats are about 4 ms at 124
 * bpm. It sets no seed, so players who double each other have to add their own.
 */
const live = { loose: 0.009 }
/**
 * The kick's two bars go round twice, while the crash is written out for all four so that it
 * sounds just once. The fill takes over its lanes in bar four, and the kick runs on beneath it.
 * The toms have no groove and so sound only there: the high one on beats 15 and 15.25, the floor
 * tom on 15.5 and 15.75, counted from 0.
 */
const garageDrums = beat(
  {
    kick: 'x.....x.x.......|x.....x.x.x.....',
    snare: '....X.......X...',
    closedHat: 'X.o.X.o.X.o.X.o.',
    crash: 'x...............|................|................|................',
  },
  {
    ...live,
    fill: {
      snare: '....X...XoXo....',
      highTom: '............XX..',
      floorTom: '..............XX',
      closedHat: 'X.o.X.o.........',
    },
  },
)
/**
 * A function of the seed, since humanize draws its small shifts of time and force from it and two
 * guitars with the same seed would not differ. "A5" names a chord here, not a pitch in an octave
 * as it would in a tune.
 */
const garageRiff = (seed: number) =>
  comp('A5 F5 C5 G5', 'X-..x.x-..x.x-x-|X-..x.x-....X---', {
    ...live,
    seed,
    centre: 48,
    voices: 3,
    short: 0.92,
  })
/**
 * The "<" closes bars two and four. Before C it plays B, a semitone below, because the whole tone
 * below is a black key; before A, which comes round again after the last bar, it plays G.
 */
const garageBass = bass('A5 F5 C5 G5', 'R.R.R.R.R.R.R.R.|R.R.R.R.R.R.R.<.', { ...live, short: 0.9 })

/** Half as fast, for lighters. */
const stadium = pack('Last Row', 82, ['rock', 'pop'], 'C')

/** Punk and indie. */
const kids = pack('Paper Kids', 152, ['rock'])

/** House: four to the floor, the bass between the kicks. */
const cellar = pack('Cellar Door', 124, ['edm'])
/**
 * Swing delays odd steps only, by 0.08 of a quarter beat, so the kick stays straight while the hat
 * on step 15, counted from 0, moves from beat 3.75 to 3.77. The fill leaves out the last kick and
 * the last open hat to make room for the extra strokes before the loop comes round.
 */
const cellarDrums = beat(
  {
    kick: 'X...X...X...X...',
    second: '....x.......x...',
    closedHat: 'o.,.o.,.o.,.o.,o',
    openHat: '..x...x...x...x.',
    rim: '...o......o..o..',
  },
  {
    swing: 0.08,
    fill: { kick: 'X...X...X.......', second: '....x.......x.xx', openHat: '..x...x...x.....' },
  },
)
/**
 * Lies over cellarDrums in the song, so its swing has to match: both rims strike steps 3 and 13
 * and would otherwise drift apart. Its own seed keeps it from repeating the small shifts of the
 * drums.
 */
const cellarTops = beat(
  {
    closedHat: 'o,x,o,x,o,x,o,x,',
    openHat: '..x...x...x...x.',
    rim: 'x..x..x...x..x..',
    tambourine: ',.o.,.o.,.o.,.o.',
  },
  { swing: 0.08, seed: 5 },
)
/**
 * Each note lasts a step at most, cut to 0.2 beats by `short`, which leaves gaps between them. The
 * signs are all on even steps; one put on an odd step would swing with the drums.
 */
const cellarBass = bass('Am F C G', '..R.r...8.R...r.|..R.r...8.R.7.<.', { swing: 0.08, short: 0.8 })
/**
 * Bars three and four hold Am7 and Em7 over the bass's C and G, which together sound as C6 and G6.
 * The stab on step 11 swings to beat 2.77 and is shortened by as much, so it doesn't reach further
 * into the next step.
 */
const cellarStab = comp('Am7 Fmaj7 Am7 Em7', '..x...x....x..x.|..x...x....x....', {
  centre: 62,
  short: 0.7,
  swing: 0.08,
})

/** For the biggest stage. */
const laser = pack('Laser Field', 128, ['edm'])
/**
 * A lane is silenced in the last bar by writing sixteen dots, as for the closed hat: leaving it
 * out of the fill would let the groove run on, and an empty text would throw. The snare has no
 * groove and plays only this roll, from eighths to sixteenths and then louder.
 */
const laserDrums = beat(
  {
    kick: 'X...X...X...X...',
    clap: '....X.......X...',
    second: '....x.......x...',
    closedHat: '..x...x...x...x.',
    ride: 'o.o.o.o.o.o.o.o.',
    crash: 'x...............|................|................|................',
  },
  { fill: { snare: 'x.x.x.x.xxxxXXXX', kick: 'X...X...X...X...', closedHat: '................' } },
)
/**
 * Held strokes of three steps last 0.75 beats, or about 0.64 after `short`. Each of the five notes
 * is struck 0.03 softer than the one below it, from 0.98 down to 0.86.
 */
const laserChords = comp('F F Am G', 'X--X--X-..X-X-X-|X--X--X-..X---X-', {
  centre: 66,
  voices: 5,
  short: 0.85,
})
/**
 * Keeps to the steps halfway between the kicks, except for the added note on step 12 of bars two
 * and four, which meets the last kick.
 */
const laserBass = bass('F F Am G', '..R...R...R...R.|..R...R...R.R.R.', { short: 0.9 })

/** Techno that goes on while the sun comes up. */
const concrete = pack('Concrete', 132, ['edm'])

/** Fast breaks and a long bass. */
const orbit = pack('Orbit', 172, ['edm'])

/**
 * Tunes have to add up to 16 beats, rests included, or they throw. In an arpeggio, digits past the
 * number of voices climb an octave: with four voices "4" is the lowest note 12 semitones up, with
 * three voices "5" is the highest one.
 */
export const rockAndClub = [
  garage.drums('Drums', 'Big Room', garageDrums, notes),
  garage.together('Power Chords', 'guitar', doubled('Garage Crunch', garageRiff)),
  garage.one('Bass', 'bass', 'Pick & Drive', garageBass),
  garage.one(
    'Lead',
    'guitar',
    'Lead Sustain',
    tune('A3/1 C4/0.5 D4/0.5 E4/2 D4/1 C4/0.5 A3/0.5 C4/2 E4/1 G4/0.5 E4/0.5 D4/2 B3/1 D4/0.5 E4/0.5 D4/2', {
      loose: 0.012,
    }),
    notes,
  ),
  garage.together(
    'Strummed Electric',
    'guitar',
    doubled('Clean Sparkle', (seed) =>
      strum('Am F C G', 'D-----u-m.u-D-u-|D-----u-m.udD-uu', { ...live, seed }),
    ),
    { isNew: true },
  ),
  garage.one('Organ', 'piano', 'Arena Rock', comp('Am F C G', 'x-------x---x---', { centre: 60 })),
  garage.song('Original', [
    { preset: 'Big Room', notes: garageDrums },
    { preset: 'Pick & Drive', notes: garageBass, volume: -2 },
    ...doubled('Garage Crunch', garageRiff, -5),
  ]),

  stadium.drums(
    'Ballad Drums',
    'Stadium Power',
    beat(
      {
        kick: 'x.......x.x.....|x......xx.......',
        snare: '....X.......X...',
        ride: 'x.o.x.o.x.o.x.o.',
        crash: 'x...............|................|................|................',
      },
      {
        ...live,
        fill: {
          topTom: '........X.x.....',
          middleTom: '............X.x.',
          snare: '....X...........',
          ride: 'x.o.x.o.........',
        },
      },
    ),
    notes,
  ),
  stadium.one(
    'Clean Guitar',
    'guitar',
    'Endless Coast',
    arpeggio('Cadd9 F Am G', '0-1-2-4-3-2-1-2-', { centre: 62, voices: 4 }),
    notes,
  ),
  stadium.together(
    'Strummed Acoustic',
    'guitar',
    doubled('Steel String', (seed) =>
      strum('Cadd9 F Am G', 'D---d---m-u-D-ud|D---d-u-m-udD-uu', { ...live, seed, across: 0.06 }),
    ),
    { isNew: true },
  ),
  stadium.one(
    'Grand',
    'piano',
    'Concert Grand',
    comp('Cadd9 F Am G', 'B---x---o---x---', { centre: 64, voices: 3, loose: 0.008 }),
    notes,
  ),
  stadium.one('Choir', 'vocals', 'Full Choir', comp('C F Am G', 'x-------------..', { centre: 62 })),

  kids.drums(
    'Drums',
    'Studio Kit',
    beat(
      { kick: 'x...x.x...x.x...', snare: '..X...X...X...X.', closedHat: 'x.x.x.x.x.x.x.x.' },
      { ...live, fill: { snare: 'X.X.XXX.XXXXXXXX', kick: 'x...x...x...x...' } },
    ),
  ),
  kids.together(
    'Jangle',
    'guitar',
    doubled('Clean Sparkle', (seed) =>
      strum('C F Am G', 'D.udm.udD.udmudu', { ...live, seed, across: 0.06 }),
    ),
  ),
  kids.together(
    'Strummed Acoustic',
    'guitar',
    doubled('Campfire', (seed) => strum('C F Am G', 'D-d-D-udm-udD-du', { ...live, seed, across: 0.08 })),
  ),
  kids.one(
    'Bass',
    'bass',
    'Pick & Drive',
    bass('C F Am G', 'R.R.R.R.5.5.R.R.|R.R.R.R.5.5.8.<.', { short: 0.85 }),
  ),

  cellar.drums('Drums', 'House Foundation', cellarDrums, notes),
  cellar.percussion('Tops', 'House Foundation', cellarTops),
  cellar.one('Bass', 'bass', 'Deep House Sub', cellarBass, notes),
  cellar.one('Stabs', 'synth', 'Club Stab', cellarStab, notes),
  cellar.one(
    'Organ',
    'piano',
    'Organ House',
    comp('Am F C G', 'x..x..x.x..x..x.', { centre: 62, voices: 3, short: 0.6 }),
  ),
  cellar.one(
    'Pitched Chops',
    'vocals',
    'Chopped & Pitched',
    tune(
      '/0.5 A3/0.75 A3/0.75 C4/0.5 /1.5 /0.5 A3/0.75 C4/0.75 D4/0.5 C4/0.5 A3/1 /0.5 E4/0.75 D4/0.75 C4/0.5 /1.5 /0.5 B3/0.75 B3/0.75 A3/0.5 G3/1 /0.5',
    ),
    { id: 'cellar-door-diva' },
  ),
  cellar.song(
    'Original',
    [
      { preset: 'House Foundation', notes: cellarDrums },
      { preset: 'House Foundation', notes: cellarTops, volume: 1 },
      { preset: 'Deep House Sub', notes: cellarBass, volume: -2 },
      { preset: 'Club Stab', notes: cellarStab, volume: -5 },
    ],
    { isNew: true },
  ),

  laser.drums('Drums', 'Peak Time', laserDrums, notes),
  laser.one('Big Chords', 'synth', 'Festival Saw', laserChords, notes),
  laser.one('Bass', 'bass', 'Growl Reese', laserBass),
  laser.one(
    'Lead',
    'synth',
    'Hyper Bite',
    tune(
      'A3/0.75 A3/0.75 C4/0.5 E4/0.75 D4/0.75 C4/0.5 A3/0.75 A3/0.75 C4/0.5 D4/0.75 C4/0.75 A3/0.5 A3/0.75 C4/0.75 E4/0.5 G4/0.75 E4/0.75 D4/0.5 B3/0.75 D4/0.75 G4/0.5 E4/2',
    ),
    notes,
  ),
  laser.one(
    'Pumping Pad',
    'synth',
    'Pumping Heart',
    comp('F F Am G', 'x---------------', { centre: 62, voices: 5 }),
  ),
  laser.song(
    'Original',
    [
      { preset: 'Peak Time', notes: laserDrums },
      { preset: 'Growl Reese', notes: laserBass, volume: -4 },
      { preset: 'Festival Saw', notes: laserChords, volume: -3 },
    ],
    { isNew: true },
  ),

  concrete.drums(
    'Drums',
    'Concrete Techno',
    beat(
      {
        kick: 'X...X...X...X...',
        clap: '....o.......o...',
        closedHat: '..x...x...x...x.',
        pedalHat: ',.,.,.,.,.,.,.,.',
        rim: '...o..o....o....|...o..o....o..o.',
        bell: '.......,........',
      },
      { fill: { kick: 'X...X...X...X.X.' } },
    ),
  ),
  concrete.one(
    'Acid',
    'bass',
    'Acid Rain',
    bass('Am Am7 Am Em', 'R.R8..r.R.7.8.r5|R.R8..r.R.7.5.<8', { short: 0.7, lowest: 33 }),
    notes,
  ),
  concrete.one(
    'Sequence',
    'synth',
    'Marble Arp',
    arpeggio('Am Am7 Am Em', '0.20.3.20.5.3.2.', { centre: 64, short: 0.55 }),
  ),
  concrete.one(
    'Chord Memory',
    'synth',
    'Club Stab',
    comp('Am7 Am7 Am7 Em7', 'x..x......x.....', { centre: 62, short: 0.8 }),
    { chords: ['Am', 'Dm', 'Em'] },
  ),

  orbit.drums(
    'Breaks',
    'Studio Kit',
    beat(
      {
        kick: 'x.x.......x.....|x.x.......xx....',
        snare: '....X..,.o..X..,',
        closedHat: 'x.x.x.x.x.x.x.x.',
        ride: 'o...o...o...o...',
      },
      { loose: 0.006, fill: { snare: '....X..o.oXoXoXX' } },
    ),
  ),
  orbit.one('Long Bass', 'bass', 'Growl Reese', bass('Am F C G', 'R---------r---..|R---------5-<-..')),
  orbit.one(
    'Rhodes Sky',
    'piano',
    'Ballad Glass',
    comp('Am7 Fmaj7 Cmaj7 Em7', 'x-------....o---', { centre: 66 }),
  ),
  orbit.one(
    'Ah Layers',
    'vocals',
    'Ah Layers',
    comp('Am F C G', 'x-------........', { centre: 69, voices: 3 }),
    { id: 'orbit-whispers', chords: ['Am', 'F', 'C', 'G'] },
  ),
]
