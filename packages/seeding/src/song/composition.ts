import type { Notes } from '@quavella/qv_api_client/contract/content'
import { arpeggio, bass, beat, comp, tune } from '../loops/playing.ts'

/** The song that newcomers find: one of everything that a song can have, and short enough to take apart. */
export const title = 'Paper Boats'
export const tempo = 92
export const key = 'C'
export const beatsOfBar = 4

/** Bars at which its parts begin. */
const intro = 0
const verse = 4
const chorus = 12
const bridge = 20
const last = 24
const outro = 32
export const bars = 36

const verseChords = 'Am7 F C G6'
const chorusChords = 'F Am7 C G'
const outroChords = 'F Am7 Cadd9'

interface Section {
  readonly name: string
  /** Bars. */
  readonly start: number
  readonly length: number
  readonly notes: Notes
  /** Bars after which the notes begin again. */
  readonly window?: number
}

export interface Player {
  readonly name: string
  readonly preset: string
  readonly isDrums?: boolean
  /** Decibels, and from 0 for left to 1 for right. */
  readonly volume: number
  readonly pan?: number
  readonly sections: readonly Section[]
}

const eight = { bars: 8 }
const gentle = { loose: 0.012 }

const hats = 'x.o.x.o.x.o.x.o.'
const backbeat = '....x.......x...'

const drums: Player = {
  name: 'Drums',
  preset: 'Studio Kit',
  isDrums: true,
  volume: -1,
  sections: [
    {
      name: 'Intro',
      start: intro,
      length: 4,
      notes: beat(
        { kick: 'o.......o.......', rim: '............,...', closedHat: 'o.,.o.,.o.,.o.,.' },
        {
          ...gentle,
          fill: { kick: 'o.......o.......', closedHat: 'o.,.o.,.o.,.....', snare: '............o.xx' },
        },
      ),
    },
    {
      name: 'Verse',
      start: verse,
      length: 7,
      window: 2,
      notes: beat(
        { kick: 'x.....o.x.......|x.....o.x.x.....', rim: backbeat, closedHat: 'x.,.o.,.x.,.o.,.' },
        { ...gentle, bars: 2 },
      ),
    },
    {
      name: 'Fill',
      start: chorus - 1,
      length: 1,
      notes: beat(
        {
          kick: 'x.....x.x.......',
          snare: '....x...,.o.x.xx',
          highTom: '..........x.....',
          openHat: 'x...............',
        },
        { bars: 1 },
      ),
    },
    ...[chorus, last].map((start, time) => ({
      name: 'Chorus',
      start,
      length: 8,
      notes: beat(
        {
          kick: 'x.....x.x.x.....|x.....x.x..x..x.',
          snare: '....X..,....X...|....X..,.,..X...',
          closedHat: hats,
          crash: 'x...............|................|................|................',
        },
        {
          ...gentle,
          ...eight,
          seed: time + 2,
          fill: {
            kick: 'x.....x.x.......',
            snare: time ? '....X.......X...' : '....X...x.x.....',
            closedHat: 'x.o.x.o.x.......',
            lowTom: time ? '..............x.' : '............x.x.',
          },
        },
      ),
    })),
    {
      name: 'Build-up',
      start: bridge + 2,
      length: 2,
      notes: beat(
        {
          kick: 'x...x...x...x...',
          snare: ',.,.,.,.o.o.o.o.|o.o.o.o.x.x.xxXX',
          closedHat: 'o.o.o.o.o.o.o.o.',
        },
        { bars: 2 },
      ),
    },
    {
      name: 'End',
      start: outro,
      length: 3,
      notes: beat(
        {
          kick: 'x.....o.x.......|x.....o.x.......|x...............',
          rim: `${backbeat}|${backbeat}|................`,
          closedHat: 'x.,.o.,.x.,.o.,.|x.,.o.,.x.,.o.,.|................',
          crash: '................|................|o...............',
        },
        { ...gentle, bars: 3 },
      ),
    },
  ],
}

const bassist: Player = {
  name: 'Bass',
  preset: 'Finger Bass',
  volume: -3.5,
  sections: [
    {
      name: 'Intro',
      start: intro,
      length: 4,
      notes: bass(verseChords, 'R-----------r---|R-----------..<-', gentle),
    },
    {
      name: 'Verse',
      start: verse,
      length: 8,
      window: 4,
      notes: bass(verseChords, 'R-----r-R---..5-|R-----r-R---..<-', gentle),
    },
    ...[chorus, last].map((start) => ({
      name: 'Chorus',
      start,
      length: 8,
      notes: bass(chorusChords, 'R---..r-R-..5-8-|R---..r-R-..r-<-', { ...gentle, ...eight }),
    })),
    {
      name: 'End',
      start: outro,
      length: 3,
      notes: bass(outroChords, 'R-----r-R-------|R-----r-R---..<-|R---------------', { ...gentle, bars: 3 }),
    },
  ],
}

const pianist: Player = {
  name: 'Piano',
  preset: 'Concert Grand',
  volume: -5.5,
  pan: 0.42,
  sections: [
    {
      name: 'Intro',
      start: intro,
      length: 4,
      notes: comp(verseChords, 'x-------..o-T---|x-------o-------', { ...gentle, centre: 62, voices: 3 }),
    },
    {
      name: 'Verse',
      start: verse,
      length: 8,
      notes: comp(verseChords, 'b-T---o-..T---o-|b-T---o-..T-o---', {
        ...gentle,
        ...eight,
        centre: 63,
        voices: 3,
      }),
    },
    ...[chorus, last].map((start, time) => ({
      name: 'Chorus',
      start,
      length: 8,
      notes: comp(chorusChords, 'B---x-o-x---x-o-|B---x-o-x-o-x---', {
        ...gentle,
        ...eight,
        centre: 65,
        voices: 4,
        seed: time + 4,
      }),
    })),
    {
      name: 'Bridge',
      start: bridge,
      length: 4,
      notes: comp(verseChords, 'x-------o-------|x-------o---T---', { ...gentle, centre: 62 }),
    },
    {
      name: 'End',
      start: outro,
      length: 4,
      notes: comp('F Am7 Cadd9 G', 'b-T---o-..T---o-|b-T---o-..T-o---|B-..x-----------|................', {
        ...gentle,
        centre: 64,
        strum: 0.05,
      }),
    },
  ],
}

const choir: Player = {
  name: 'Voices',
  preset: 'Soft Voices',
  volume: -7,
  pan: 0.56,
  sections: [
    {
      name: 'Intro',
      start: intro,
      length: 4,
      notes: comp(verseChords, 'o---------------', { centre: 64, voices: 3 }),
    },
    ...[chorus, last].map((start) => ({
      name: 'Chorus',
      start,
      length: 8,
      window: 4,
      notes: comp(chorusChords, 'x---------------', { centre: 67, voices: 3 }),
    })),
    {
      name: 'Bridge',
      start: bridge,
      length: 4,
      notes: comp(verseChords, 'x---------------', { centre: 64, voices: 3 }),
    },
  ],
}

const hook =
  '/0.5 C4/0.5 A3/0.5 C4/0.5 D4/1 C4/1 E4/1.5 D4/0.5 C4/1 A3/1 /0.5 G3/0.5 C4/0.5 D4/0.5 E4/1 D4/1 D4/1.5 C4/0.5 B3/2'
const answer =
  '/0.5 C4/0.5 A3/0.5 C4/0.5 D4/1 C4/1 E4/1.5 G4/0.5 E4/1 C4/1 /0.5 C4/0.5 D4/0.5 E4/0.5 G4/1 E4/1 D4/1 C4/0.5 D4/0.5 B3/2'

const melody: Player = {
  name: 'Melody',
  preset: 'Vibraphone',
  volume: -3.5,
  pan: 0.6,
  sections: [
    { name: 'Hook', start: intro, length: 4, notes: tune(hook, { ...gentle, seed: 9 }) },
    ...[chorus, last].map((start, time) => ({
      name: 'Hook',
      start,
      length: 8,
      notes: tune(`${hook} ${answer}`, { ...gentle, ...eight, seed: time + 6 }),
    })),
    {
      name: 'End',
      start: outro,
      length: 3,
      notes: tune('/0.5 C4/0.5 A3/0.5 C4/0.5 D4/1 C4/1 E4/1.5 D4/0.5 C4/1 G3/1 C4/4', { ...gentle, bars: 3 }),
    },
  ],
}

export const players: readonly Player[] = [drums, bassist, pianist, choir, melody]

/** What the guitarist plays from the first bar to the last. It comes as a recording. */
const takes = [
  [intro, arpeggio(verseChords, '0-2-3-1-2-3-1-2-|0-2-3-1-4-3-2-1-', { ...gentle, centre: 60, voices: 4 })],
  [
    verse,
    arpeggio(verseChords, '0-2-3-..2-3-1-..|0-2-3-..4-3-2-1-', {
      ...gentle,
      ...eight,
      centre: 60,
      voices: 4,
      seed: 2,
    }),
  ],
  [
    chorus,
    comp(chorusChords, 'x-..o-o-..o-o-o-', { ...gentle, ...eight, centre: 62, voices: 5, strum: 0.07 }),
  ],
  [bridge, arpeggio(verseChords, '0---2---3---4---', { ...gentle, centre: 62, voices: 4 })],
  [
    last,
    comp(chorusChords, 'x-..o-o-..o-o-o-', {
      ...gentle,
      ...eight,
      centre: 62,
      voices: 5,
      strum: 0.07,
      seed: 3,
    }),
  ],
  [
    outro,
    arpeggio(outroChords, '0-2-3-1-2-3-1-2-|0-2-3-1-4-3-2-1-|0-1-2-3-4-------', {
      ...gentle,
      bars: 3,
      centre: 60,
      voices: 4,
    }),
  ],
] as const

/** Single strings have to be picked harder than chords. */
const picked = 0.18
const strummed = -0.08

const place = (note: string, beats: number, force: number) => {
  const [beat, pitch, velocity, length] = note.split(',')
  return [Number(beat) + beats, pitch, Math.min(1, Number(velocity) + force).toFixed(3), length].join(',')
}

export const guitar = {
  name: 'Guitar',
  preset: 'Open Window',
  /** The instrument that the microphone of the recording hears. */
  playedBy: 'Guitar Cable',
  volume: -8.5,
  pan: 0.36,
  notes: {
    v: 3,
    data: takes.flatMap(([bar, { data }]) => {
      const force = bar === chorus || bar === last ? strummed : picked
      return data.map((note) => place(note, bar * beatsOfBar, force))
    }),
  } as Notes,
  /** The recording was cut where the choruses begin. Bars, and the beats in which each part comes and goes. */
  cuts: [
    { start: intro, end: chorus, fadeIn: 4, fadeOut: 0.1 },
    { start: chorus, end: bridge, fadeIn: 0.05, fadeOut: 0.25 },
    { start: bridge, end: bars, fadeIn: 0.1, fadeOut: 6 },
  ],
}

/** A loop of the catalogue, in the song's tempo. */
export const shaker = {
  loop: 'Kitchen Shaker',
  preset: 'As Recorded',
  volume: -9,
  pan: 0.62,
  places: [
    { start: intro, end: verse },
    { start: verse + 4, end: bridge },
    { start: last, end: outro + 2 },
  ],
}
