/*
 * Describes how each track of a song sounds: a preset, a colour, a level, a place between left and
 * right and an ordered list of effects, with one more list for the finished mix. All of it is
 * plain data that the helpers from the effects presets build once, when the module loads. Nothing
 * is played here, so a change takes effect only where these objects are read.
 */
import { chorus, compress, cuts, type Effect, echo, effect, hall, tone, warm } from '../presets/effects.ts'

/** How a track sounds in this song. */
export interface Sound {
  readonly name: string
  /**
   * A plain string, so the compiler does not notice a name that no preset has.
   */
  readonly preset: string
  /** Rhythm is blue, harmony violet, and what one hums golden. */
  readonly color: number
  /** Decibels, and from 0 for left to 1 for right. */
  readonly volume: number
  /**
   * 0.5 is the middle: the electric piano at 0.34 leans as far to the left as the kalimba at 0.66
   * leans to the right. Drums, bass, whistle and guitar leave it out.
   */
  readonly pan?: number
  /** Of the instrument, where they differ from the preset. */
  readonly controls?: Readonly<Record<string, number>>
  /** In place of those of the preset. */
  readonly effects: readonly Effect[]
}

export const drums: Sound = {
  name: 'Drums',
  preset: 'Studio Kit',
  color: 4,
  volume: 0,
  effects: [
    cuts(46, 15000),
    tone({ low: [75, 2], warmth: [380, -2.5], body: [1800, 1.5], presence: [5500, 3, 0.7] }),
    compress(-24, 3, { gain: 6, attack: 0.006, release: 0.07, mix: 0.75 }),
    effect('w1limiterfx', { threshold: -8, ceiling: -6, release: 0.05 }),
    hall(0.08, 0.3, { lowcut: 250 }),
  ],
}

/**
 * At -2.5 decibels the signal is multiplied by about 0.75, since 10 ** (-2.5 / 20) is 0.75.
 */
export const bass: Sound = {
  name: 'Bass',
  preset: 'Finger Bass',
  color: 5,
  volume: -2.5,
  effects: [
    tone({ low: [60, 1.5], presence: [1200, 4] }),
    warm(1.2, 0.6, 6000),
    compress(-24, 3, { gain: 7 }),
  ],
}

export const electricPiano: Sound = {
  name: 'Electric Piano',
  preset: 'Tine Suitcase',
  color: 3,
  volume: -1.5,
  pan: 0.34,
  effects: [
    tone({ warmth: [300, -2], air: [3500, 5] }),
    chorus(0.5, 0.004, 0.6),
    compress(-30, 2, { gain: 6 }),
  ],
}

export const voices: Sound = {
  name: 'Voices',
  preset: 'Soft Voices',
  color: 2,
  volume: -1.5,
  pan: 0.5,
  effects: [cuts(220), chorus(0.4, 0.005, 0.7), hall(0.15, 0.75)],
}

/**
 * The echo has the same two values as that of the whistle; change both if their repeats are to
 * stay alike.
 */
export const kalimba: Sound = {
  name: 'Kalimba',
  preset: 'Kalimba',
  color: 8,
  volume: -4,
  pan: 0.66,
  effects: [effect('w1limiterfx', { threshold: -16, ceiling: -6, release: 0.05 }), echo(0.75, 0.16)],
}

/**
 * The one sound here that sets controls. Their names are free strings to the compiler, so a
 * misspelt one would still compile.
 */
export const whistle: Sound = {
  name: 'Whistle',
  preset: 'Silver Whistle',
  color: 9,
  controls: { 'glide-rate': 0.025, 'lfo-delay-time': 0.3, 'pitch-mod-lfo-level': 0.022 },
  volume: -2.5,
  effects: [
    tone({ body: [700, -2], presence: [2600, 5, 0.7] }),
    chorus(0.5, 0.003, 0.4),
    echo(0.75, 0.16),
    hall(0.12, 0.6),
  ],
}

export const strings: Sound = {
  name: 'Strings',
  preset: 'Disco Velvet',
  color: 2,
  volume: -0.5,
  pan: 0.5,
  effects: [cuts(250), chorus(0.6, 0.004, 0.5), hall(0.15, 0.7)],
}

/**
 * The only track above 0 decibels; 1 decibel multiplies the signal by about 1.12.
 */
export const guitar: Sound = {
  name: 'Guitar',
  preset: 'Acoustic Stage',
  color: 3,
  volume: 1,
  effects: [cuts(110), tone({ warmth: [250, -2], air: [9000, 2] }), compress(-32, 3, { gain: 10 })],
}

export const vowels: Sound = {
  name: 'Vowels',
  preset: 'As Recorded',
  color: 1,
  volume: -6.5,
  pan: 0.5,
  effects: [cuts(250, 9000)],
}

/** What the whole song passes at the end. */
export const master: readonly Effect[] = [
  tone({ warmth: [420, -1.5, 0.8], presence: [2400, 1.5, 0.7] }),
  compress(-16, 1.6, { attack: 0.03, release: 0.15, knee: 1 }),
  effect('w1limiterfx', { threshold: -8.5, ceiling: -1.5, release: 0.08 }),
]
