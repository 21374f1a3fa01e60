import type { Notes } from '@quavella/qv_api_client/contract/content'
import { pitchName } from '../keyMaps.ts'
import { keyOf, type Pad } from '../pads.ts'
import type { Metre } from './playing.ts'

/** A loop that is played by presets, before its loudness has been measured. */
export interface LoopDraft {
  /** Told by the name unless given. */
  readonly id?: string
  readonly name: string
  readonly tags: readonly string[]
  readonly tempo: number
  readonly bars: number
  readonly metre?: Metre
  /** "" for drums. */
  readonly key: string
  /** Comes as notes that one can change, not as audio. */
  readonly isNotes?: boolean
  readonly isNew?: boolean
  readonly chords?: readonly string[]
  readonly parts: readonly LoopPart[]
}

interface LoopPart {
  /** The last part of a preset's name. */
  readonly preset: string
  readonly notes: Notes
  /** Decibels beside the other parts. */
  readonly volume?: number
  /** From 0 for left to 1 for right, where the preset stands unless given. */
  readonly pan?: number
}

/** The left and the right take of a part. Low strings lie to the left in each, which the volumes make up for. */
const takes = [
  { seed: 1, pan: 0.15, volume: -0.5 },
  { seed: 3, pan: 0.85, volume: 0.5 },
] as const

/** The same part played twice: wide, since nobody plays alike twice. */
export const doubled = (preset: string, play: (seed: number) => Notes, volume = 0): readonly LoopPart[] =>
  takes.map((take) => ({ preset, notes: play(take.seed), volume: volume + take.volume, pan: take.pan }))

const tops = (
  ['closedHat', 'openHat', 'pedalHat', 'tambourine', 'ride', 'bell', 'crash'] as const satisfies Pad[]
).map((pad) => pitchName(keyOf(pad)))

/** A drum kit whose cymbals and shakers are so many decibels louder, as if they had microphones of their own. */
export function withTops(
  preset: string,
  { v, data }: Notes,
  louder: number,
  volume = 0,
): readonly LoopPart[] {
  const isTop = (note: string) => tops.includes(note.split(',')[1] as string)
  return [
    { preset, notes: { v, data: data.filter((note) => !isTop(note)) }, volume },
    { preset, notes: { v, data: data.filter(isTop) }, volume: volume + louder },
  ]
}

type More = Partial<Omit<LoopDraft, 'name' | 'tags' | 'parts'>>

/** Loops of one style, which are made for each other. */
export function pack(
  theme: string,
  tempo: number,
  styles: readonly string[],
  key = 'Am',
  shape: Pick<LoopDraft, 'metre'> & { readonly bars?: number } = {},
) {
  const draft = (
    name: string,
    tags: readonly string[],
    parts: readonly LoopPart[],
    more: More,
  ): LoopDraft => ({
    name: `${theme} ${name}`,
    tags: [...tags, ...styles],
    tempo,
    bars: 4,
    ...shape,
    key,
    parts,
    ...more,
  })
  return {
    drums: (name: string, preset: string, notes: Notes, more: More = {}) =>
      draft(name, ['beats', 'drums'], [{ preset, notes }], { key: '', ...more }),
    /** Drums beside others: no beat of their own. */
    percussion: (name: string, preset: string, notes: Notes, more: More = {}) =>
      draft(name, ['drums'], [{ preset, notes }], { key: '', ...more }),
    one: (name: string, tag: string, preset: string, notes: Notes, more: More = {}) =>
      draft(name, [tag], [{ preset, notes }], more),
    /** Played by several, or by one several times. */
    together: (name: string, tag: string, parts: readonly LoopPart[], more: More = {}) =>
      draft(name, [tag], parts, more),
    song: (name: string, parts: readonly LoopPart[], more: More = {}) =>
      draft(name, ['originals'], parts, more),
  }
}
