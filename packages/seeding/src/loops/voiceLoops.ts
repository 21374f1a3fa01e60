/*
 * Describes vocal loops as data, with words, beats and pitches in a compact text that stays
 * unparsed here, so a slip in it does not show on import. Three small makers, chopped, held and
 * whispered, fix how a voice is treated and fill in its speaker, and each loop layers one or more
 * of their results. The phrases in voiceLoops carry their own tempo, key and tags. The voiceShots
 * leave these out, and the map at the end gives them all tempo 120, no key and one tag.
 */
import type { Speaker } from '../speaking.ts'
import type { LoopFields } from './toRow.ts'

/** What is made of a voice: cut and pitched like a sample, held by a choir, or breathed. */
type Manner = 'chopped' | 'held' | 'whispered'

/**
 * Not the Voice of sungLoops.ts, which holds finished notes. Its reader could not take this text,
 * because Number turns a chord such as 60+64+67 into NaN.
 */
export interface Voice {
  /**
   * The texts follow it: whispered ones have "-" for each pitch, chopped ones a single pitch per
   * word, and held ones a single pitch or a chord joined by "+".
   */
  readonly manner: Manner
  /**
   * Always set once a maker has built the voice. A second speaker is used for low parts, as in
   * Last Row Whoa Pad, where "rms" sings 48+55 under the chords of "slt".
   */
  readonly speaker: Speaker
  /**
   * "word beat pitches beats", parted by commas; "-" where there is no pitch. "~" before a word is soft, "<" backwards.
   */
  readonly text: string
  /** Decibels beside the others. */
  readonly volume?: number
  /** Seconds in which a held voice comes. */
  readonly attack?: number
  /** Gives way to a kick on each beat. */
  readonly pumps?: boolean
}

/**
 * The id matters when a loop is renamed. Without one, toRow derives it from the name, so Paper
 * Lantern Chops becomes paper-lantern-chops and a new name means a new id, by which songs would no
 * longer find the loop. With one, the name can change freely.
 */
export interface VoiceLoop extends LoopFields {
  /**
   * Either true or left out; false does not fit the type. The function toRow does not read it and
   * gives each row the same date.
   */
  readonly isNew?: true

  /** The last part of the name of the preset that it goes through. */
  readonly preset: string
  /**
   * They sound together, so their beats count from the same start. A backing voice is set lower by
   * its volume, such as -9 for the held chords beneath the chops in Daylight Vowel Chops.
   */
  readonly voices: readonly Voice[]
}

/**
 * What a caller may add to the text. The manner is left out because the maker has fixed it, and
 * the speaker becomes optional because the maker has a default, though it stays required in the
 * finished Voice.
 */
type More = Omit<Voice, 'manner' | 'text' | 'speaker'> & { readonly speaker?: Speaker }

/**
 * Takes the manner first and gives back a maker for that manner. The extras are spread last, so
 * they win over the default: held('oh 0 48+55 3.8', { speaker: 'rms', volume: -2 }) has manner
 * "held", speaker "rms" and volume -2, and without extras the speaker is "slt". A speaker given as
 * undefined would replace the default too.
 */
const voice =
  (manner: Manner) =>
  (text: string, more: More = {}): Voice => ({ manner, text, speaker: 'slt', ...more })
/**
 * No chopped voice here sets an attack. Repeats are written as separate words: "ah" at 12, 12.25
 * and 12.5 in Paper Lantern Chops is three cuts, not one long note.
 */
const chopped = voice('chopped')
/**
 * Each held voice here sets its attack, from 0.006 seconds for talking chords to 0.8 for a slow
 * pad. It has to suit the length of the words: a stab of 0.35 beats at tempo 124 lasts about 0.17
 * seconds, so an attack of 0.3 would outlast it.
 */
const held = voice('held')
/**
 * Its words serve as percussion, so their place within the beat matters most. In Dusty Crate
 * Whispers the "~a" at 0.56 comes 0.06 beats after the half, about 41 ms at tempo 88; rounding it
 * to 0.5 would take out that delay.
 */
const whispered = voice('whispered')

/**
 * The first six entries give ids that do not follow from their names but equal what toRow would
 * make of the names in sungLoops.ts, such as daylight-hook, so both sets cannot stand in one list
 * without doubling ids. In each loop the last word ends no later than beats: Long Meadow Hum has
 * eight chords, one every 3 beats and 2.9 long, ending at 23.9 of 24. Keep to this when adding
 * words, and change beats along with the text.
 */
export const voiceLoops: readonly VoiceLoop[] = [
  {
    id: 'daylight-hook',
    name: 'Daylight Vowel Chops',
    isNew: true,
    tempo: 108,
    beats: 16,
    key: 'C',
    tags: ['vocals', 'pop'],
    preset: 'Choir Blend',
    voices: [
      chopped(
        `ah 0 72 0.5, ~ah 0.75 72 0.25, hey 1.5 76 0.5, oh 2.25 74 0.4, ah 3 72 0.7,
        ah 4 69 0.5, ~ah 4.75 69 0.25, hey 5.5 72 0.5, oh 6.25 74 1, <oh 7.5 74 0.5,
        ah 8 72 0.5, ~ah 8.75 72 0.25, hey 9.5 76 0.5, oh 10.25 79 0.4, ah 11 76 0.7,
        ah 12 74 0.5, ~ah 12.5 74 0.25, hey 13 71 0.5, oh 13.75 74 1.2, <oh 15.5 72 0.5`,
      ),
      held('ooh 0 60+64+67 3.9, ooh 4 57+60+65 3.9, ooh 8 57+60+64 3.9, ooh 12 55+59+62 3.9', {
        volume: -9,
        attack: 0.25,
      }),
    ],
  },
  {
    id: 'night-bus-hook',
    name: 'Night Bus Slow Oohs',
    isNew: true,
    tempo: 140,
    beats: 16,
    key: 'Am',
    tags: ['vocals', 'hip hop'],
    preset: 'Endless Dream',
    voices: [
      chopped(
        `ooh 0 57 1.4, ~ah 1.75 60 0.6, ooh 2.5 64 1.4, <ah 4 60 1, ooh 5 57 1.4, ~ah 6.5 53 1.2,
        ooh 8 55 1.4, ~ah 9.75 60 0.6, ooh 10.5 64 1.4, <ah 12 62 1, ooh 13 59 1.6, ~ah 15 55 0.8`,
      ),
    ],
  },
  {
    id: 'satin-ad-libs',
    name: 'Satin Oohs & Breaths',
    isNew: true,
    tempo: 72,
    beats: 16,
    key: 'Am',
    tags: ['vocals', 'rnb'],
    preset: 'Choir Blend',
    voices: [
      held(
        `ooh 0 57+60+64+65 2.8, ~ah 3.25 64+69 0.6, ooh 4 57+60+62+65 3.4, ooh 8 57+60+64+67 2.8, ~ah 11.25 67+72 0.6, ooh 12 55+59+62+64 3.4`,
        { attack: 0.12 },
      ),
      whispered('ha 1.5 - 0.5, ~ha 3.75 - 0.5, ha 7.5 - 0.5, ha 9.5 - 0.5, ~ha 11.75 - 0.5, ha 15.5 - 0.5', {
        volume: -7,
      }),
    ],
  },
  {
    id: 'cellar-door-vocal',
    name: 'Cellar Door Chopped Ahs',
    isNew: true,
    tempo: 124,
    beats: 16,
    key: 'Am',
    tags: ['vocals', 'edm'],
    preset: 'Dancing Shoes',
    voices: [
      chopped(
        `ah 0.5 69 0.25, ~ah 0.75 69 0.2, oh 1.5 72 0.4, ah 2.25 69 0.25, ~ah 2.5 67 0.4, yeah 3.5 64 0.4,
        ah 4.5 69 0.25, ~ah 4.75 69 0.2, oh 5.5 72 0.4, ah 6.25 76 0.6, <ah 7.5 72 0.5,
        ah 8.5 69 0.25, ~ah 8.75 69 0.2, oh 9.5 72 0.4, ah 10.25 69 0.25, ~ah 10.5 67 0.4, yeah 11.5 64 0.4,
        ah 12.5 67 0.25, ~ah 12.75 67 0.2, oh 13.5 71 0.4, ah 14.25 69 0.2, ah 14.5 69 0.2, ah 14.75 69 0.2, <ah 15.5 69 0.5`,
      ),
    ],
  },
  {
    id: 'dusty-crate-verse',
    name: 'Dusty Crate Whispers',
    isNew: true,
    tempo: 88,
    beats: 16,
    key: '',
    tags: ['vocals', 'hip hop'],
    preset: 'Ad-lib Wide',
    voices: [
      whispered(
        `chick 0 - 0.4, ~a 0.56 - 0.2, tick 1 - 0.4, ~a 1.56 - 0.2, hush 2 - 0.6, ~tick 2.75 - 0.2, chick 3 - 0.4, ~a 3.56 - 0.2,
        chick 4 - 0.4, ~tick 4.75 - 0.2, tick 5 - 0.4, hush 6 - 0.6, ~tick 6.56 - 0.2, tick 7 - 0.3, ~tick 7.5 - 0.3,
        chick 8 - 0.4, ~a 8.56 - 0.2, tick 9 - 0.4, ~a 9.56 - 0.2, hush 10 - 0.6, ~tick 10.75 - 0.2, chick 11 - 0.4, ~a 11.56 - 0.2,
        chick 12 - 0.4, ~tick 12.75 - 0.2, tick 13 - 0.4, hush 14 - 0.6, tick 14.56 - 0.2, ~tick 14.75 - 0.2, chick 15 - 0.3, ~tick 15.5 - 0.3`,
      ),
      whispered('ha 1.5 - 0.5, ha 5.5 - 0.5, ha 9.5 - 0.5, ha 13.5 - 0.5', { speaker: 'rms', volume: -3 }),
    ],
  },
  {
    id: 'last-row-anthem',
    name: 'Last Row Whoa Pad',
    isNew: true,
    tempo: 82,
    beats: 16,
    key: 'C',
    tags: ['vocals', 'rock', 'pop'],
    preset: 'Church',
    voices: [
      held(
        `whoa 0 60+64+67+72 1.8, whoa 2 60+64+67+74 1.8, whoa 4 57+60+65+72 3.6, whoa 8 57+60+64+72 1.8, whoa 10 57+60+64+76 1.8, whoa 12 55+59+62+74 3.6`,
        { attack: 0.05 },
      ),
      held('oh 0 48+55 3.8, oh 4 41+53 3.8, oh 8 45+52 3.8, oh 12 43+50 3.8', {
        speaker: 'rms',
        volume: -2,
        attack: 0.08,
      }),
    ],
  },
  {
    name: 'Cellar Door Choir Stabs',
    isNew: true,
    tempo: 124,
    beats: 16,
    key: 'Am',
    tags: ['vocals', 'edm'],
    preset: 'Dancing Shoes',
    voices: [
      held(
        `ah 0.5 57+60+64+67 0.35, ah 1.5 57+60+64+67 0.35, ~ah 2.75 57+60+64+67 0.3, ah 3.5 57+60+64+69 0.4,
        ah 4.5 57+60+64+65 0.35, ah 5.5 57+60+64+65 0.35, ~ah 6.75 57+60+64+65 0.3,
        ah 8.5 57+60+64+67 0.35, ah 9.5 57+60+64+67 0.35, ~ah 10.75 57+60+64+67 0.3, ah 11.5 57+60+64+69 0.4,
        ah 12.5 55+59+62+64 0.35, ah 13.5 55+59+62+64 0.35, ~ah 14.75 55+59+62+67 0.6`,
        { attack: 0.008 },
      ),
    ],
  },
  {
    name: 'Paper Lantern Chops',
    tempo: 150,
    beats: 16,
    key: 'Ab',
    tags: ['vocals', 'edm', 'pop', 'future bass'],
    preset: 'Choir Blend',
    voices: [
      chopped(
        `ah 0 72 0.5, hey 0.75 75 0.5, ah 1.5 77 0.75, ~oh 2.5 75 0.4, oh 3 72 0.9,
        ah 4 70 0.5, hey 4.75 75 0.5, ah 5.5 79 0.75, ~oh 6.5 77 0.4, oh 7 75 0.9,
        ah 8 72 0.5, hey 8.75 75 0.5, ah 9.5 80 0.75, ~oh 10.5 79 0.4, oh 11 75 0.9,
        ah 12 72 0.25, ah 12.25 72 0.25, ah 12.5 72 0.25, hey 13 75 0.5, oh 13.5 77 1, <ah 15 72 1`,
      ),
    ],
  },
  {
    name: 'Paper Lantern Talking Chords',
    tempo: 150,
    beats: 16,
    key: 'Ab',
    tags: ['vocals', 'edm', 'pop', 'future bass'],
    preset: 'Dancing Shoes',
    voices: [
      held(
        `ah 0 56+61+65+72 0.7, oh 1 56+61+65+72 0.5, hey 1.75 56+61+65+72 0.25, ah 2 56+61+65+72 0.5, ~oh 2.5 56+61+65+72 0.3, yeah 3.5 56+61+65+75 0.5,
        ah 4 55+58+63+70 0.7, oh 5 55+58+63+70 0.5, hey 5.75 55+58+63+70 0.25, ah 6 55+58+63+70 0.5, ah 7 55+58+63+75 0.25, ah 7.5 55+58+63+75 0.4,
        ah 8 56+60+63+72 0.7, oh 9 56+60+63+72 0.5, hey 9.75 56+60+63+72 0.25, ah 10 56+60+63+72 0.5, ~oh 10.5 56+60+63+72 0.3, yeah 11.5 56+60+63+75 0.5,
        ah 12 56+60+63+68 0.7, oh 13 56+60+63+68 0.5, hey 13.75 56+60+63+68 0.25, yeah 14 56+60+63+75 1.6`,
        { attack: 0.006 },
      ),
      held(
        'oh 0 49 1.8, oh 2 49 1.6, oh 4 51 1.8, oh 6 51 1.6, oh 8 53 1.8, oh 10 53 1.6, oh 12 56 1.8, oh 14 56 1.6',
        {
          speaker: 'rms',
          volume: -4,
          attack: 0.01,
          pumps: true,
        },
      ),
    ],
  },
  {
    name: 'Glass Roof Chopped Ohs',
    tempo: 122,
    beats: 16,
    key: 'Bm',
    tags: ['vocals', 'edm', 'house'],
    preset: 'Dancing Shoes',
    voices: [
      chopped(
        `oh 0.75 66 0.5, ~ah 1.5 69 0.3, yeah 2.75 66 0.9, oh 4.75 66 0.5, ~ah 5.5 69 0.3, ah 6.25 73 0.3, yeah 6.75 71 1,
        oh 8.75 66 0.5, ~ah 9.5 69 0.3, yeah 10.75 66 0.9, oh 12.75 71 0.5, ~ah 13.5 74 0.3, ah 14.25 73 0.3, yeah 14.75 69 1`,
      ),
      held('ah 0 59+62+66+69 7.8, ah 8 59+62+66+67 7.8', {
        volume: -8,
        attack: 0.8,
        pumps: true,
      }),
    ],
  },
  {
    name: 'Red Curtain Whispers',
    isNew: true,
    tempo: 134,
    beats: 16,
    key: '',
    tags: ['vocals', 'hip hop', 'pop', 'tango'],
    preset: 'Ad-lib Wide',
    voices: [
      whispered(
        `tick 0 - 0.4, ~tick 1.5 - 0.3, hush 2 - 0.8, ~tick 3.5 - 0.3, tick 4 - 0.4, ~tick 4.75 - 0.2, ~tick 5.5 - 0.3, hush 6 - 0.8, ha 7 - 0.6,
        tick 8 - 0.4, ~tick 9.5 - 0.3, hush 10 - 0.8, ~tick 11.5 - 0.3, tick 12 - 0.4, ~tick 12.75 - 0.2, ~tick 13.5 - 0.3, hush 14 - 0.8, <hush 15 - 1`,
      ),
    ],
  },
  {
    name: 'Loose Change Breaths',
    isNew: true,
    tempo: 104,
    beats: 8,
    key: '',
    tags: ['vocals', 'rnb', 'hip hop', 'funk'],
    preset: 'Ad-lib Wide',
    voices: [
      whispered(
        `ha 0.5 - 0.4, ~tick 1 - 0.2, ~tick 1.79 - 0.2, ha 2.5 - 0.4, tick 3 - 0.2, ~ha 3.79 - 0.4,
        ha 4.5 - 0.4, ~tick 5 - 0.2, ~tick 5.79 - 0.2, ha 6.5 - 0.4, tick 7 - 0.2, tick 7.29 - 0.2, ~tick 7.5 - 0.2`,
      ),
    ],
  },
  {
    name: 'Long Meadow Hum',
    tempo: 104,
    beats: 24,
    key: 'G',
    tags: ['vocals', 'pop', 'folk', 'waltz'],
    preset: 'Church',
    voices: [
      held(
        `oh 0 55+62+67+71 2.9, oh 3 54+59+63+69 2.9, oh 6 55+60+64+71 2.9, oh 9 55+60+63+69 2.9,
        oh 12 55+59+62+67 2.9, oh 15 55+59+62+64 2.9, oh 18 55+57+60+64 2.9, oh 21 54+57+60+62 2.9`,
        { attack: 0.3 },
      ),
    ],
  },
]

/** Single ones for any place in a song. */
export const voiceShots: readonly (VoiceLoop & { readonly id: string })[] = [
  {
    id: 'vocal-shot-hey',
    name: 'Crowd Hey!',
    beats: 2,
    preset: 'Natural Mic',
    voices: [-0.7, 0.4, 2.2, -2.6, 5.1].map((off, i) =>
      chopped(`hey ${0.2 + 0.02 * i} ${64 + off} 0.6`, { speaker: i % 2 ? 'rms' : 'slt' }),
    ),
  },
  {
    id: 'vocal-shot-yeah',
    name: 'Chopped Yeah',
    beats: 4,
    preset: 'Trap Melodics',
    voices: [chopped('yeah 0.2 67 0.25, yeah 0.5 67 0.25, yeah 0.8 72 0.9')],
  },
  {
    id: 'vocal-shot-ooh',
    name: 'Ooh Swell',
    beats: 11,
    preset: 'Endless Dream',
    voices: [held('ooh 0.2 57+64+69+72 2.4', { attack: 0.6 })],
  },
  {
    id: 'vocal-shot-let-go',
    name: 'Whispered Let Go',
    beats: 6,
    preset: 'Heartbreaker',
    voices: [whispered('let 0.3 - 0.3, go 0.8 - 1')],
  },
].map((shot) => ({ ...shot, tempo: 120, key: '', tags: ['vocals'] }))
