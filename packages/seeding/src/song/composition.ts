/*
 * Holds the whole song as data: its tempo, chords and form, what each player plays, and where
 * pieces of the guitar recording and the vowel loop lie. Places and lengths are counted in bars,
 * while the notes inside a section are counted in beats from that section's own start. Patterns
 * and melodies are turned into notes as the module loads, by the same helpers that play the loops.
 * The sounds are spread in from the mix, so a player is a sound plus its sections. The guitar
 * differs: its notes are meant to be recorded first, and its cuts then pick bars out of that
 * recording.
 */
import type { Notes } from '@quavella/qv_api_client/contract/content'
import { arpeggio, bass, beat, comp, tune } from '../loops/playing.ts'
import * as mix from './mix.ts'

/** The song that newcomers find: one of everything that a song can have, and short enough to take apart. */
export const title = 'Paper Boats'
export const tempo = 100
export const key = 'C'
/**
 * Also the factor between bars and beats wherever the song is arranged or recorded, so the 16
 * steps that a pattern has for each bar are sixteenths.
 */
export const beatsOfBar = 4

/** Bars at which its parts begin. */
const intro = 0
/**
 * The verse fills bars 4 to 11, as the chorus begins at 12. Moving one of these starts doesn't
 * change the lengths written in the sections, so those have to be adjusted by hand.
 */
const verse = 4
const chorus = 12
const bridge = 20
const build = 24
/**
 * The second chorus, 8 bars like the first. With the four bars of the outro the song ends at bar
 * 40, which is 160 beats or 96 seconds.
 */
const last = 28
const outro = 36

/** Bar by bar from the families that the loops of the catalogue have, so that any of these fits on top. */
const verseChords = 'Am7 Fmaj7 Cadd9 G6'
const chorusChords = 'Cadd9 F Am7 G'
const bridgeChords = 'F Dm7 Am7 Em7'
const buildChords = 'F Dm7 Am7 Gsus'
/** It comes home in the third bar, and rings. */
const outroChords = 'Am7 F Cadd9 G6'

/**
 * Within one player no two sections may share a start, because the ids of their regions and notes
 * are derived from it.
 */
interface Section {
  readonly name: string
  /** Bars. */
  readonly start: number
  /**
   * How long the section sounds in the song, including any repeats of its window.
   */
  readonly length: number
  readonly notes: Notes
  /** Bars after which the notes begin again. */
  readonly window?: number
}

/**
 * Its name becomes the track's id, so it has to differ from that of every other player, the guitar
 * and the vowels.
 */
export interface Player extends mix.Sound {
  readonly isDrums?: boolean
  readonly sections: readonly Section[]
}

/**
 * For parts written out over a full chorus or verse rather than repeated from a shorter window.
 */
const eight = { bars: 8 }
/** Everybody leans into the same sixteenths. */
const gentle = { loose: 0.01, swing: 0.14 }

/** The same, played with less force. */
const softened = ({ v, data }: Notes, by: number): Notes => ({
  v,
  data: data.map((note) => {
    // A note is text with its beat, pitch, force and length, in that order. Only the force
    // changes: 0.5 softened by 0.4 becomes 0.5 × 0.6, written as 0.300. A fifth field would be
    // dropped here.
    const [beat, pitch, force, length] = note.split(',')
    return [beat, pitch, (Number(force) * (1 - by)).toFixed(3), length].join(',')
  }),
})

/** Without a breath between the chords. */
const held = { voices: 3, short: 1.02 }

/** The kick that the bass follows: on one, before three and after it. */
const floating = 'o.....o...o.....'
/**
 * Two bars: both hit on steps 0, 6 and 10 as in the verse, then the first adds step 14 and the
 * second step 13, which push into the next bar.
 */
const lifted = 'X.....x...x...o.|X.....x...x..x..'

/**
 * The verse pattern stops after 7 bars, three and a half times through its two, to leave bar 11 to
 * the fill that leads into the chorus. Both choruses come from one description, where time is 0
 * for the first and 1 for the last. Only the last has claps and a tambourine: spreading 0 adds
 * nothing, so the first has no tambourine line at all. The ending has only three bars, the third
 * with a single kick, so that the final chord rings on without drums.
 */
const drums: Player = {
  ...mix.drums,
  isDrums: true,
  sections: [
    {
      name: 'Intro',
      start: intro,
      length: 4,
      notes: beat(
        { closedHat: ':.,.:.,.:.,.:.,.', tambourine: '............:...', kick: 'o...............' },
        {
          ...gentle,
          fill: { closedHat: ':.,.:.,.,.,.o.o.', snare: '..........:.,.xo', kick: 'o...........o...' },
        },
      ),
    },
    {
      name: 'Verse',
      start: verse,
      length: 7,
      window: 2,
      notes: beat(
        {
          kick: `${floating}|o.....o...o..,..`,
          rim: '....o.......o...|....o..:....o...',
          closedHat: 'x.,:o.,.x.,:o.,.|x.,:o.,.x.,.o:,:',
        },
        { ...gentle, bars: 2 },
      ),
    },
    {
      name: 'Fill',
      start: chorus - 1,
      length: 1,
      notes: beat(
        {
          kick: 'x.....x.........',
          snare: '....x..:..o.x.xX',
          highTom: '........x.......',
          lowTom: '.........x.x....',
          closedHat: 'x.,:o.,.........',
        },
        { ...gentle, bars: 1 },
      ),
    },
    ...[chorus, last].map((start, time) => ({
      name: 'Chorus',
      start,
      length: 8,
      notes: beat(
        {
          kick: lifted,
          snare: '....X..:.:..X..:|....X..:.:..X.:,',
          clap: time ? '....o.......o...' : '................',
          closedHat: 'x:o:x:o:x:o:x:..|x:o:x:o:x:o:x:o:',
          openHat: '..............o.|................',
          crash: 'x...............|................|................|................',
          ...(time && { tambourine: '..,.o.,...,.o.,.' }),
        },
        {
          ...gentle,
          ...eight,
          seed: time + 2,
          fill: time
            ? { snare: '....X..:....X...', kick: 'X.....x...x.....', openHat: '................' }
            : {
                kick: 'X.....x...x.....',
                snare: '....X..:..:,o.xx',
                closedHat: 'x:o:x:o:x:......',
                openHat: '................',
                floorTom: '.............x..',
              },
        },
      ),
    })),
    {
      name: 'Build-up',
      start: build,
      length: 4,
      notes: beat(
        {
          kick: 'x...............|x.......x.......|x...x...x...x...|x...x...x.......',
          rim: '............,...|....,.......,...|................|................',
          snare: '................|................|:.,.:.,.,.,.,.,.|,.,.o.o.o.oox2X^',
          closedHat: '..:...:...:...:.|:.,.:.,.:.,.:.,.|,.o.,.o.,.o.,.o.|................',
        },
        gentle,
      ),
    },
    {
      name: 'End',
      start: outro,
      length: 3,
      notes: beat(
        {
          kick: `${floating}|${floating}|x...............`,
          rim: '....x.......x...|....x..:....x...|................',
          closedHat: 'x.,:o.,.x.,:o.,.|x.,:o.,.x.,.o.,.|................',
          crash: 'o...............|................|,...............',
        },
        { ...gentle, bars: 3 },
      ),
    },
  ],
}

/**
 * In the verse four bars are written and heard twice through the window. The choruses are written
 * out over all eight bars instead, each with its own seed.
 */
const bassist: Player = {
  ...mix.bass,
  sections: [
    {
      name: 'Verse',
      start: verse,
      length: 8,
      window: 4,
      notes: bass(verseChords, 'R-----r---R---..|R-----r---R-..5-|R-----r---R---..|R-----r---R-..<-', gentle),
    },
    ...[chorus, last].map((start, time) => ({
      name: 'Chorus',
      start,
      length: 8,
      notes: bass(chorusChords, 'R---..R-r-R-..8-|R---..R-r-R-5-<-|R---..R-r-R-..5-|R---..R-8-R-5-<-', {
        ...gentle,
        ...eight,
        seed: time + 1,
      }),
    })),
    {
      name: 'Build-up',
      start: build,
      length: 4,
      notes: bass(buildChords, 'R---------------|R-------R-----<-|R---r---R---r---|R---r---R-r-....', gentle),
    },
    {
      name: 'End',
      start: outro,
      length: 4,
      notes: bass(outroChords, 'R-----r---R---..|R-----r---R-..<-|R---------------|--------........', gentle),
    },
  ],
}

/**
 * Silent in the intro and the build-up, which leaves the first to kalimba, guitar and choir over
 * light drums, and gives the last chorus a fresh entry.
 */
const pianist: Player = {
  ...mix.electricPiano,
  sections: [
    {
      name: 'Verse',
      start: verse,
      length: 8,
      notes: comp(verseChords, 'o-------..,---..|o-----x-------..|o-------..,---..|o-----o---,-T-..', {
        ...gentle,
        ...eight,
        centre: 64,
        voices: 4,
        strum: 0.03,
      }),
    },
    ...[chorus, last].map((start, time) => ({
      name: 'Chorus',
      start,
      length: 8,
      notes: comp(chorusChords, 'x-----x---o---..|x-----x---o-T-..', {
        ...gentle,
        ...eight,
        centre: 65,
        voices: 4,
        strum: 0.02,
        seed: time + 4,
      }),
    })),
    {
      name: 'Bridge',
      start: bridge,
      length: 4,
      notes: comp(bridgeChords, 'o---------------|o-------..,-T---', {
        ...gentle,
        centre: 65,
        strum: 0.12,
      }),
    },
    {
      name: 'End',
      start: outro,
      length: 4,
      notes: comp(outroChords, 'o-------..,---..|o-----o-------..|o---------------|----------------', {
        ...gentle,
        centre: 64,
        strum: 0.1,
      }),
    },
  ],
}

/**
 * One chord for each bar, held throughout. The section named for the bridge runs on through the
 * build-up, 8 bars over the eight chords of both, so there is no new entry at bar 24. In the last
 * chorus the chords are centred on 71 instead of 67, which lifts them above the first.
 */
const choir: Player = {
  ...mix.voices,
  sections: [
    {
      name: 'Intro',
      start: intro,
      length: 4,
      notes: comp(verseChords, 'o---------------', { ...held, centre: 66 }),
    },
    ...[chorus, last].map((start, time) => ({
      name: 'Chorus',
      start,
      length: 8,
      window: 4,
      notes: comp(chorusChords, 'x---------------', { ...held, centre: time ? 71 : 67 }),
    })),
    {
      name: 'Bridge',
      start: bridge,
      length: 8,
      notes: comp(`${bridgeChords} ${buildChords}`, 'x---------------', { ...held, ...eight, centre: 68 }),
    },
    {
      name: 'End',
      start: outro,
      length: 4,
      notes: comp(outroChords, 'o---------------|o---------------|o---------------|------------....', {
        ...held,
        centre: 66,
      }),
    },
  ],
}

/** What people go home with. */
const hook = `/0.5 A3/0.5 C4/0.5 D4/0.5 E4/1.5' D4/0.5 C4/1.5 A3/0.5 G3/1 /1
  /0.5 G3/0.5 C4/0.5 D4/0.5 E4/1 G4/1' D4/2 B3/1 /1`
/**
 * A number after the slash is a length in beats, and a slash without a pitch is a rest. Hook and
 * answer have 16 beats each, so together they fill the 8 bars of a chorus exactly; keep these sums
 * when changing a note.
 */
const answer = `/0.5 A3/0.5 C4/0.5 D4/0.5 E4/1.5' D4/0.5 C4/1.5 A3/0.5 C4/1 D4/0.5 E4/0.5
  G4/1.5' E4/0.5 D4/0.5 C4/1 D4/0.5 D4/3 /1`

/**
 * States the hook alone at the start, then only replies in the verse, beginning each phrase after
 * 2.5 beats of rest. In the choruses the whistle has the tune, so the kalimba moves to broken
 * chords at 60% of their force. The way up begins two bars before the chorus. At the end the hook
 * comes back but stops on a held E4, and the last bar is left empty.
 */
const kalimba: Player = {
  ...mix.kalimba,
  sections: [
    { name: 'Hook', start: intro, length: 4, notes: tune(hook, { ...gentle, seed: 9 }) },
    {
      name: 'Verse',
      start: verse,
      length: 4,
      notes: tune(
        `/2.5 E3/0.5 G3/0.5 A3/0.5 C4/1.5 A3/0.5 G3/1 /1
         /2.5 G3/0.5 C4/0.5 D4/0.5 E4/1 D4/1 /2`,
        { ...gentle, seed: 12 },
      ),
    },
    {
      name: 'Way up',
      start: chorus - 2,
      length: 2,
      notes: tune('/2.5 G3/0.5 C4/0.5 D4/0.5 D4/1 G3/0.5 B3/0.5 D4/0.5 E4/0.5 G4/1', {
        ...gentle,
        bars: 2,
        seed: 13,
      }),
    },
    ...[chorus, last].map((start, time) => ({
      name: 'Ripples',
      start,
      length: 8,
      notes: softened(
        arpeggio(chorusChords, '0..1..2.3.......|0..1..2.1..2....', {
          ...gentle,
          ...eight,
          centre: time ? 79 : 76,
          seed: time + 6,
        }),
        0.4,
      ),
    })),
    {
      name: 'Bridge',
      start: bridge,
      length: 4,
      notes: tune('/1 E4/0.5 G4/0.5 E4/2 /1 D4/0.5 F4/0.5 D4/2 /1 C4/0.5 E4/0.5 C4/2 /1 B3/0.5 D4/0.5 B3/2', {
        ...gentle,
        seed: 7,
      }),
    },
    {
      name: 'End',
      start: outro,
      length: 4,
      notes: tune(
        '/0.5 A3/0.5 C4/0.5 D4/0.5 E4/1.5 D4/0.5 C4/1.5 A3/0.5 G3/1 /1 /0.5 G3/0.5, C4/0.5, D4/0.5, E4/2, /4',
        {
          ...gentle,
          seed: 5,
        },
      ),
    },
  ],
}

/**
 * Heard in the choruses only. Both play the same melody, but with the seeds 6 and 7.
 */
const whistle: Player = {
  ...mix.whistle,
  sections: [
    ...[chorus, last].map((start, time) => ({
      name: 'Hook',
      start,
      length: 8,
      notes: tune(`${hook} ${answer}`, { ...gentle, ...eight, seed: time + 6 }),
    })),
  ],
}

/**
 * The build-up climbs from C4 to B4, with shorter notes towards the end, and leads into the last
 * chorus. In the first chorus there is one long note a bar, each belonging to its chord: E over
 * Cadd9, F over F, E over Am7 and D over G. Those four bars are heard twice, while the
 * counter-line is written out for all 8.
 */
const strings: Player = {
  ...mix.strings,
  sections: [
    {
      name: 'Build-up',
      start: build,
      length: 4,
      notes: tune('C4/4, D4/4 E4/4 G4/2 A4/1 B4/1', { loose: 0.01 }),
    },
    {
      name: 'Chorus',
      start: chorus,
      length: 8,
      window: 4,
      notes: tune('E4/4 F4/4 E4/4 D4/4', { loose: 0.01 }),
    },
    {
      name: 'Counter-line',
      start: last,
      length: 8,
      notes: tune('G4/2 C5/2 C5/2 A4/2 A4/2 C5/2 B4/2 D5/2 E5/3 D5/1 C5/2 A4/2 C5/3 E5/1 D5/4', {
        loose: 0.01,
        ...eight,
      }),
    },
  ],
}

/**
 * The order in which their tracks are added to the project.
 */
export const players: readonly Player[] = [drums, bassist, pianist, kalimba, whistle, strings, choir]

/** What the guitarist has recorded, and at which bar of the recording each part begins. */
const picked = 0
const brushed = 4
const slow = 12
const rising = 16
const lastChord = 20
/**
 * The last chord begins at bar 20 and takes two bars. This sets how much gets recorded: 88 beats,
 * or 52.8 seconds. A part added at the end needs a higher number here.
 */
const recordedBars = 22

/**
 * One pass through everything the guitar plays, each part once and back to back. The cuts repeat
 * parts later, so the picked verse is recorded once but used four times. The seed is the only
 * thing that differs between two takes.
 */
const takeOf = (seed: number): Notes => {
  const feel = { ...gentle, loose: 0.016, seed }
  const fingers = { ...feel, centre: 60, voices: 4 }
  const strum = { ...feel, centre: 62, voices: 5, strum: 0.06 }
  const parts = [
    [picked, arpeggio(verseChords, '0-2-3-1-2-3-1-2-|0-2-3-1-4-3-2-1-', fingers)],
    [brushed, comp(chorusChords, 'x-..o-oo..o-o-oo|x-..o-oo..o-ooo-', { ...strum, ...eight })],
    [slow, arpeggio(bridgeChords, '0---2---3---4---', fingers)],
    [rising, comp(buildChords, 'o---------------|o-------o-------|o-o-o-o-o-o-o-o-|ooooooooxxxxx...', strum)],
    [lastChord, comp('Cadd9', 'o---------------|----------------', { ...strum, bars: 2, strum: 0.25 })],
  ] as const
  // Each part counts its beats from its own start, so they are moved to the part's bar in the
  // recording: a note at beat 1.5 of the brushed part, which begins at bar 4, lands on 17.5. The
  // other fields pass through untouched.
  const place = (note: string, bar: number) => {
    const [beat, ...rest] = note.split(',')
    return [Number(beat) + bar * beatsOfBar, ...rest].join(',')
  }
  return { v: 3, data: parts.flatMap(([bar, { data }]) => data.map((note) => place(note, bar))) }
}

/**
 * A cut must stay inside the part it is taken from, or it would run into the next one. The outro
 * takes just the first two picked bars, Am7 and Fmaj7, and then changes to the recorded last chord
 * at bar 38, where the other players reach Cadd9 too. That chord lasts 8 beats, and its fade takes
 * up the last 4.
 */
export const guitar = {
  ...mix.guitar,
  /** The instrument that the microphones of the recording hear. */
  playedBy: 'Acoustic Pickup',
  /** Played twice, once for each side. */
  takes: [takeOf(1), takeOf(5)],
  bars: recordedBars,
  /** Where parts of the recording lie in the song, in bars. */
  cuts: [
    { name: 'Picked', from: picked, start: intro, length: 4 },
    { name: 'Picked', from: picked, start: verse, length: 4 },
    { name: 'Picked', from: picked, start: verse + 4, length: 4 },
    { name: 'Strummed', from: brushed, start: chorus, length: 8 },
    { name: 'Slow', from: slow, start: bridge, length: 4 },
    { name: 'Build-up', from: rising, start: build, length: 4 },
    { name: 'Strummed', from: brushed, start: last, length: 8 },
    { name: 'Picked', from: picked, start: outro, length: 2 },
    { name: 'Last chord', from: lastChord, start: outro + 2, length: 2, fadeOutBeats: 4 },
  ],
}

/** A loop of the catalogue, in the song's tempo. */
export const vowels = {
  ...mix.vowels,
  loop: 'daylight-hook',
  places: [
    { start: verse + 4, end: chorus, fadeInBeats: 0 },
    { start: build, end: last, fadeInBeats: 12 },
  ],
}
