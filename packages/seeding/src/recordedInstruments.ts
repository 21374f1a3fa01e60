/** An instrument to be recorded note by note from the sound bank. */
export interface RecordedInstrument {
  readonly program: number
  /** The lowest and the highest MIDI key that it is recorded at. Notes beyond are transposed. */
  readonly keys: readonly [lowest: number, highest: number]
  /** A struck one rings out in so many seconds at the middle of its range; the others sound as long as one plays. */
  readonly rings?: number
  /** Semitones between two recordings, at least. */
  readonly step?: number
  /** How hard it is struck for each layer, from 1 to 127. */
  readonly layers?: readonly number[]
}

const struck = (
  program: number,
  lowest: number,
  highest: number,
  rings: number,
  more: Partial<RecordedInstrument> = {},
): RecordedInstrument => ({ program, keys: [lowest, highest], rings, ...more })

const held = (
  program: number,
  lowest: number,
  highest: number,
  more: Partial<RecordedInstrument> = {},
): RecordedInstrument => ({ program, keys: [lowest, highest], ...more })

/** By their ids. */
export const recordedInstruments: Readonly<Record<string, RecordedInstrument>> = {
  'studio-grand': struck(0, 28, 100, 5, { step: 5, layers: [62, 118] }),
  'tine-piano': struck(4, 28, 96, 4, { step: 4, layers: [50, 118] }),
  'glass-piano': struck(5, 28, 96, 4, { step: 6 }),
  clavinet: struck(7, 30, 92, 3, { step: 5 }),
  harpsichord: struck(6, 30, 92, 3, { step: 6 }),
  celesta: struck(8, 48, 108, 2.5, { step: 6 }),
  glockenspiel: struck(9, 60, 108, 2, { step: 7 }),
  'music-box': struck(10, 48, 100, 2.5, { step: 7 }),
  vibraphone: struck(11, 48, 96, 4, { step: 6 }),
  marimba: struck(12, 40, 96, 1.2, { step: 6 }),
  kalimba: struck(108, 48, 96, 1.5, { step: 7 }),
  'steel-drum': struck(114, 48, 92, 1.5, { step: 7 }),
  'drawbar-organ': held(16, 36, 96, { step: 6 }),
  'rock-organ': held(18, 36, 91, { step: 6 }),
  'church-organ': held(19, 36, 93, { step: 7 }),
  accordion: held(21, 48, 90, { step: 7 }),

  'nylon-guitar': struck(24, 40, 84, 4, { step: 4 }),
  'steel-guitar': struck(25, 40, 84, 4.5, { step: 4 }),
  'jazz-guitar': struck(26, 40, 84, 3.5, { step: 4 }),
  'clean-guitar': struck(27, 40, 86, 4, { step: 4 }),
  'muted-guitar': struck(28, 40, 84, 0.8, { step: 4 }),
  'overdriven-guitar': held(29, 40, 86, { step: 5 }),
  'distorted-guitar': held(30, 40, 86, { step: 5 }),
  'folk-banjo': struck(105, 48, 84, 2, { step: 6 }),
  'raga-sitar': struck(104, 43, 84, 3, { step: 6 }),
  'silk-koto': struck(107, 48, 84, 2.5, { step: 7 }),

  'upright-bass': struck(32, 28, 60, 3, { step: 4 }),
  'finger-bass': struck(33, 28, 60, 4, { step: 4 }),
  'picked-bass': struck(34, 28, 60, 4, { step: 4 }),
  'fretless-bass': struck(35, 28, 60, 4, { step: 4 }),
  'slap-bass': struck(36, 28, 60, 3.5, { step: 4 }),

  'solo-violin': held(40, 55, 98, { step: 4 }),
  'solo-viola': held(41, 48, 88, { step: 6 }),
  'solo-cello': held(42, 36, 75, { step: 4 }),
  'string-ensemble': held(48, 31, 88, { step: 5 }),
  'tremolo-strings': held(44, 31, 88, { step: 7 }),
  'pizzicato-strings': struck(45, 36, 91, 1, { step: 5 }),
  'concert-harp': struck(46, 31, 96, 3.5, { step: 6 }),
  timpani: struck(47, 36, 58, 2.5, { step: 5 }),
  'voice-choir': held(52, 39, 81, { step: 6 }),
  'soft-voices': held(53, 48, 84, { step: 6 }),
  trumpet: held(56, 52, 88, { step: 5 }),
  trombone: held(57, 41, 75, { step: 5 }),
  'french-horns': held(60, 39, 75, { step: 6 }),
  'brass-section': held(61, 41, 84, { step: 5 }),
  'alto-sax': held(65, 49, 80, { step: 4 }),
  'tenor-sax': held(66, 44, 76, { step: 4 }),
  'concert-oboe': held(68, 58, 90, { step: 6 }),
  bassoon: held(70, 35, 73, { step: 6 }),
  clarinet: held(71, 50, 86, { step: 6 }),
  'concert-flute': held(73, 60, 93, { step: 5 }),
  'pan-flute': held(75, 55, 89, { step: 7 }),
}
