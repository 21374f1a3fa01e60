/*
 * Builds the loops of four packs, Satin, Corner Store, Daylight and Lagoon, by handing pattern
 * text and chord names to the players and filing the results under a preset. A grid has 16 signs
 * to a bar, with | between bars. Parts that sound in more than one place are constants, so an edit
 * to satinKeys changes both the single loop and the Satin song. The rest are written where they
 * are used. It all runs once on import, and the result is one flat list.
 */
import { doubled, pack, withTops } from './LoopDraft.ts'
import { arpeggio, bass, beat, comp, tune } from './playing.ts'
import { strum } from './strumming.ts'

/**
 * Passed as the last argument of a loop, or spread where isNew is set as well. In toRow.ts a true
 * isNotes puts 2 instead of 1 in the third column of a row.
 */
const notes = { isNotes: true }

/** Slow RnB with room between its notes. */
const satin = pack('Satin', 72, ['rnb'])
/**
 * Spread into the drums, keys, bass and guitar, so that they swing by the same amount when the
 * song stacks them. Changing it in one part alone would pull the offbeats apart.
 */
const smooth = { swing: 0.12, loose: 0.01 }
/**
 * Rows may differ in length: the kick has two bars, the snare one. The fill thins the closed hat,
 * whose last sign is the 11th of 16, before the snare ends the bar with two extra strokes.
 */
const satinDrums = beat(
  {
    kick: 'x.....xo........|x.....x...o..x..',
    snare: '....X.......X...',
    clap: '....o.......o...',
    closedHat: 'x.o.x.o.x.o.x.2.|x.o.x.oox.o.x.o.',
    rim: '.......,..,.....',
  },
  { ...smooth, fill: { closedHat: 'x.o.x.o.3.3.....', snare: '....X.......X.,o' } },
)
/**
 * The chord names are repeated in the bass, the guitar and the pad. Change them together, or the
 * parts of the song play different harmonies at once.
 */
const satinKeys = comp('Fmaj7 Dm7 Am7 Em7', 'x-------..o-T---|x-----o---..T-T-', { ...smooth, centre: 63 })
const satinBass = bass('Fmaj7 Dm7 Am7 Em7', 'R-----r...5-7-..|R-----8...5-r-<-', { ...smooth, lowest: 28 })

/**
 * The digits run up to 5 while voices is 4, so the number of voices is no limit for the steps
 * written here.
 */
const satinGuitar = arpeggio('Fmaj7 Dm7 Am7 Em7', '0-1-3-..5-4-3-..|0-1-3-4-..3-1-..', {
  ...smooth,
  centre: 62,
  voices: 4,
})

/** Faster, with the claps of a Saturday. */
const corner = pack('Corner Store', 96, ['rnb', 'hip hop'])
const bounce = { swing: 0.18, loose: 0.008 }

/** Pop for daylight. */
const day = pack('Daylight', 108, ['pop'], 'C')
/**
 * The open hat's second bar is spelled out in dots, which leaves its one stroke to the first bar
 * of the two. In the fill the kick repeats its first bar and the hat stops after the 11th sign,
 * leaving the last four to the snare.
 */
const dayDrums = beat(
  {
    kick: 'x.......x.x.....|x.....x.x.x.....',
    snare: '....X.......X...',
    clap: '....x.......x...',
    closedHat: 'x.o.x.o.x.o.x.o.',
    openHat: '..............o.|................',
  },
  { fill: { snare: '....X.......XoXX', kick: 'x.......x.x.....', closedHat: 'x.o.x.o.x.o.....' } },
)
const dayPiano = comp('C F Am G', 'x---x---x---x-o-', { centre: 62, voices: 4, short: 0.85 })
/**
 * A function, because doubled takes the part as something it can play by seed. The seed changes
 * timing and force in strum, not the pitches: on C, "D" gives 48 52 55 60 64 and "u" gives 64 60
 * 55 52 for any seed. Each chord needs a grip and each stroke a known sign, or strum throws.
 */
const dayGuitar = (seed: number) => strum('C F Am G', 'D---D-u---u-D-u-|D---D-u-m-u-D-ud', { seed })
const dayStrings = comp('C F Am G', 'x-------o-------|x-------o---o---', { centre: 70 })
const dayBass = bass('C F Am G', 'R---r---R---r-5-|R---r---R---r-<-', { short: 0.9 })

/** Warm rhythms from the coast. */
const lagoon = pack('Lagoon', 102, ['pop'])
/**
 * The snare falls between the four kicks, on signs 4, 7, 12 and 15. The fill leaves out the kick
 * on sign 13, where the snare thickens.
 */
const lagoonDrums = beat(
  {
    kick: 'x...x...x...x...',
    snare: '...x..x....x..x.',
    closedHat: 'o.x.o.x.o.x.o.x.',
    rim: 'x..x....x..x..x.|x..x....x.x...x.',
    tambourine: '..,...,...,...,.',
  },
  { swing: 0.06, fill: { snare: '...x..x....x.xXX', kick: 'x...x...x.......' } },
)

/**
 * Songs are mixed from the constants above with their own volumes and pans, but the Daylight song
 * writes its pluck anew, one bar at centre 72 against two bars at 70 in the single loop, so an
 * edit to one does not reach the other. The lengths in each tune, bare ones such as /2 included,
 * add up to 16 beats; keep that sum when changing a note.
 */
export const soulAndPop = [
  satin.drums('Drums', 'Night Shift', satinDrums, notes),
  satin.one('Keys', 'piano', 'Tine Suitcase', satinKeys, notes),
  satin.one('Bass', 'bass', 'Deep House Sub', satinBass),
  satin.one('Guitar', 'guitar', 'Clean Sparkle', satinGuitar),
  satin.one('Pad', 'synth', 'Northern Sky', comp('Fmaj7 Dm7 Am7 Em7', 'x---------------', { centre: 60 })),
  satin.song(
    'Original',
    [
      ...withTops('Night Shift', satinDrums, 4),
      { preset: 'Deep House Sub', notes: satinBass, volume: -2 },
      { preset: 'Tine Suitcase', notes: satinKeys, volume: -3, pan: 0.4 },
      { preset: 'Clean Sparkle', notes: satinGuitar, volume: -7, pan: 0.8 },
    ],
    { isNew: true },
  ),

  corner.drums(
    'Bounce',
    'Analog Eight',
    beat(
      {
        kick: 'x..x..x...x.....|x..x..x....x..x.',
        snare: '....X.......X...',
        clap: '....x..,....x...',
        closedHat: 'x.xox.xox.xox.xo',
        cowbell: '......o.......o.',
      },
      { ...bounce, fill: { snare: '....X.......X.xx' } },
    ),
    notes,
  ),
  corner.one(
    'Slap Line',
    'bass',
    'Slap Pop',
    bass('Am7 Dm7 Am7 Em7', 'R..8..r.R..8.57.|R..8..r.R.5.8.<.', { ...bounce, short: 0.7 }),
  ),
  corner.one(
    'Clavinet',
    'piano',
    'Clavinet Funk',
    comp('Am7 Dm7 Am7 Em7', 'x..o.xo..x.o..xo', { ...bounce, centre: 62, voices: 3, short: 0.55 }),
  ),
  corner.one(
    'Horns',
    'synth',
    'Brass Section',
    comp('Am7 Dm7 Am7 Em7', '......x.X-......|..........o.x.X-', { ...bounce, centre: 67, short: 0.8 }),
    { isNew: true },
  ),
  corner.one(
    'Ooh Layers',
    'vocals',
    'Ooh Cloud',
    comp('Am7 Dm7 Am7 Em7', 'x-------x---....', { ...bounce, centre: 67, voices: 3 }),
    { id: 'corner-store-soul-voices' },
  ),

  day.drums('Drums', 'Night Shift', dayDrums, notes),
  day.drums(
    'Claps & Stomps',
    'House Foundation',
    beat(
      {
        kick: 'x..x..x.x..x..x.',
        clap: '....X.......X...',
        second: '....x.......x...',
        tambourine: 'o.x.o.x.o.x.o.x.',
        floorTom: '......o.......o.',
      },
      { fill: { floorTom: '........x.x.xxxx' } },
    ),
  ),
  day.one('Piano', 'piano', 'Chart Piano', dayPiano, notes),
  day.one('Bass', 'bass', 'Finger Bass', dayBass, notes),
  day.together('Strummed Guitar', 'guitar', doubled('Campfire', dayGuitar)),
  day.one(
    'Pluck',
    'synth',
    'Tropic Drop',
    arpeggio('C F Am G', '0..2..4..2..3..2|0..2..4..5..4.2.', { centre: 70, short: 0.7 }),
  ),
  day.one(
    'Chops',
    'vocals',
    'Vocal Chops',
    tune(
      'E3/0.75 G3/0.75 A3/0.5 /1 G3/0.5 E3/0.5 C3/0.75 D3/0.75 F3/0.5 /2 E3/0.75 G3/0.75 A3/0.5 /1 C4/0.5 A3/0.5 G3/0.75 E3/0.75 D3/0.5 /2',
    ),
    notes,
  ),
  day.one('Strings', 'synth', 'Disco Velvet', dayStrings),
  day.song(
    'Original',
    [
      { preset: 'Night Shift', notes: dayDrums },
      { preset: 'Finger Bass', notes: dayBass, volume: -2 },
      { preset: 'Chart Piano', notes: dayPiano, volume: -4 },
      ...doubled('Campfire', dayGuitar, -6),
      {
        preset: 'Tropic Drop',
        notes: arpeggio('C F Am G', '0..2..4..2..3..2', { centre: 72, short: 0.7 }),
        volume: -5,
      },
      { preset: 'Disco Velvet', notes: dayStrings, volume: -4 },
    ],
    { isNew: true },
  ),

  lagoon.drums('Drums', 'House Foundation', lagoonDrums, notes),
  lagoon.percussion(
    'Hand Drums',
    'Tabla',
    beat(
      {
        kick: 'x.....x.....x...',
        snare: '..o.x...o.x...o.',
        second: '......o.......x.',
        closedHat: '.,..,..,.,..,.,.',
      },
      { seed: 11, loose: 0.01 },
    ),
  ),
  lagoon.one(
    'Marimba',
    'synth',
    'Marimba',
    arpeggio('Am F C G', '0..3..2..4..3.2.', { centre: 68, short: 0.6 }),
    { ...notes, isNew: true },
  ),
  lagoon.one(
    'Guitar',
    'guitar',
    'Nylon Fingers',
    comp('Am F C G', 'b-T-..T-b-T-T-..', { centre: 62, loose: 0.008 }),
    notes,
  ),
  lagoon.one('Bass', 'bass', 'Rubber Line', bass('Am F C G', 'R..r..5...8.r.<.', { short: 0.85 })),
  lagoon.one(
    'Steel Drum',
    'synth',
    'Steel Drum',
    tune(
      'A3/0.75 C4/0.75 E4/1 D4/0.5 C4/1 A3/0.75 C4/0.75 D4/0.5 C4/2 G3/0.75 A3/0.75 C4/1 D4/0.5 E4/1 D4/0.75 B3/0.75 G3/0.5 /2',
    ),
  ),
]
