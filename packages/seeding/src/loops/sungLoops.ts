/*
 * Holds sung phrases as short text and turns them into notes on import. The function line splits a
 * phrase into the words and the notes that singLoop hands to the singer, voice by voice. Full
 * loops are written out, while shouts are mapped from short rows that share tempo 120 and a length
 * of 6 beats.
 */
import type { SungNote } from '../singing.ts'
import type { Speaker } from '../speaking.ts'

interface Voice {
  /**
   * Also decides the vibrato in singLoop: 0.25 for "slt", 0.08 for another speaker.
   */
  readonly speaker: Speaker
  /** Words of one syllable each, one for each note. */
  readonly text: string
  /**
   * Beats count from 0 at the start of the loop; singLoop adds its lead to copies and leaves these
   * as they are. Pitches may be fractions.
   */
  readonly notes: readonly SungNote[]
}

/**
 * The preset lends singLoop its channelParams alone, since the sound itself is the sung take.
 */
export interface SungLoop {
  readonly name: string
  readonly tempo: number
  /**
   * With two rounds singLoop cuts out the second by this number: 16 beats at tempo 108 give 17 to
   * 33 beats, or about 9.44 to 18.33 seconds.
   */
  readonly beats: number
  readonly key: string
  readonly tags: readonly string[]
  /** The last part of the name of the preset that it goes through. */
  readonly preset: string
  /**
   * Mixed before the loudness is set, so another voice makes the sound thicker, not the take
   * louder.
   */
  readonly voices: readonly Voice[]
}

/** "word beat pitch length", parted by commas. */
function line(speaker: Speaker, text: string, transposed = 0): Voice {
  // Trimming and splitting at any whitespace lets a phrase run over several lines. A comma at the
  // very end would add an entry with an empty word and NaN for its numbers.
  const sung = text.split(',').map((part) => part.trim().split(/\s+/))
  // Words and notes come from the same entries, which keeps them equal in number and order.
  return {
    speaker,
    text: sung.map(([word]) => word).join(' '),
    notes: sung.map(([, beat, pitch, length]) => ({
      beat: Number(beat),
      pitch: Number(pitch) + transposed,
      length: Number(length),
    })),
  }
}

/**
 * Shared by four voices that differ in speaker and transposition: its first pitch, 64, becomes 64,
 * 52, 63.92 and 52.07. The small offsets keep the doubled voices from being exact copies in pitch.
 */
const anthem =
  'oh 0 64 1.4, oh 1.5 67 0.5, oh 2 69 1.8, oh 4 69 1.4, oh 5.5 67 0.5, oh 6 65 1.8, oh 8 64 1.4, oh 9.5 62 0.5, oh 10 60 1.8, oh 12 62 1.4, oh 13.5 64 0.5, oh 14 62 1.6'

export const sungLoops: readonly SungLoop[] = [
  {
    name: 'Daylight Hook',
    tempo: 108,
    beats: 16,
    key: 'C',
    tags: ['vocals', 'pop'],
    preset: 'Loud and Clear',
    voices: [
      line(
        'slt',
        `we 0 64 0.5, are 0.5 64 0.5, light 1 67 1.4, we 4 65 0.5, are 4.5 64 0.5, sound 5 65 1.6,
        and 7.5 60 0.5, the 8 64 0.5, night 8.5 67 0.5, turns 9 69 1, round 10 67 1.8, turn 12.5 62 0.5, it 13 62 0.5, up 13.5 64 0.5, now 14 62 1.6`,
      ),
    ],
  },
  {
    name: 'Night Bus Hook',
    tempo: 140,
    beats: 16,
    key: 'Am',
    tags: ['vocals', 'hip hop'],
    preset: 'Trap Melodics',
    voices: [
      line(
        'slt',
        `ride 0 64 1, slow 1.5 64 1.2, all 4 60 1, night 5.5 57 1.8, ride 8 64 1, low 9.5 67 1.2, hold 12 62 1, tight 13.5 59 2`,
      ),
    ],
  },
  {
    name: 'Satin Ad-libs',
    tempo: 72,
    beats: 16,
    key: 'Am',
    tags: ['vocals', 'rnb'],
    preset: 'Heartbreaker',
    voices: [
      line('slt', 'ooh 1 69 2, yeah 5 67 0.75, yeah 6 69 1.2, ooh 9 64 2.2, no 13 67 0.75, no 14 64 1.2'),
    ],
  },
  {
    name: 'Cellar Door Vocal',
    tempo: 124,
    beats: 16,
    key: 'Am',
    tags: ['vocals', 'edm'],
    preset: 'Dancing Shoes',
    voices: [
      line(
        'slt',
        `feel 0.5 69 0.5, the 1 67 0.5, beat 1.5 69 1, feel 4.5 69 0.5, the 5 67 0.5, heat 5.5 69 1,
        move 8.5 72 0.5, your 9 71 0.5, feet 9.5 69 1, all 12.5 67 0.5, night 13 69 0.5, long 13.5 67 1.6`,
      ),
    ],
  },
  {
    name: 'Dusty Crate Verse',
    tempo: 88,
    beats: 16,
    key: '',
    tags: ['vocals', 'hip hop'],
    preset: 'Bright Rap',
    voices: [
      line(
        'rms',
        `keep 0 48 0.4, the 0.5 47 0.2, beat 0.75 50 0.6, on 1.5 48 0.3, time 2 50 0.8, let 3 48 0.2, it 3.25 48 0.2, ride 3.5 51 0.4,
        in 4 48 0.3, line 4.5 46 0.8, turn 5.5 48 0.2, the 5.75 47 0.2, bass 6 50 0.4, up 6.5 48 0.3, high 7 51 0.8,
        put 8 48 0.4, the 8.5 47 0.2, dust 8.75 50 0.6, back 9.5 48 0.3, on 10 48 0.5, the 10.75 47 0.2, wax 11 51 0.8,
        and 12 48 0.4, the 12.5 47 0.2, drums 12.75 50 0.6, hit 13.5 48 0.3, hard 14 50 0.6, that 14.75 47 0.2, is 15 48 0.2, that 15.25 46 0.5`,
      ),
    ],
  },
  {
    name: 'Last Row Anthem',
    tempo: 82,
    beats: 16,
    key: 'C',
    tags: ['vocals', 'rock', 'pop'],
    preset: 'Stacked Harmonies',
    voices: [
      line('slt', anthem),
      line('rms', anthem, -12),
      line('slt', anthem, -0.08),
      line('rms', anthem, -11.93),
    ],
  },
]

/** Single words for any place in a song. */
export const shouts: readonly SungLoop[] = [
  ['Hey!', 'hey 0.2 69 0.5', 'Ad-lib Wide'],
  ['Yeah!', 'yeah 0.2 67 0.8', 'Trap Melodics'],
  ['Ooh', 'ooh 0.2 69 2.2', 'Endless Dream'],
  ['Let Go', 'let 0.3 69 0.3, go 0.7 72 1.6', 'Heartbreaker'],
].map(([name = '', text = '', preset = '']) => ({
  name: `Vocal Shot ${name}`,
  tempo: 120,
  beats: 6,
  key: '',
  tags: ['vocals'],
  preset,
  voices: [line('slt', text)],
}))
