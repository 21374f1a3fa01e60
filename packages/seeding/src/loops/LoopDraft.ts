import type { Notes } from '@quavella/qv_api_client/contract/content'

/** A loop that is played by presets, before its loudness has been measured. */
export interface LoopDraft {
  readonly name: string
  readonly tags: readonly string[]
  readonly tempo: number
  readonly bars: number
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
}

type More = Partial<Omit<LoopDraft, 'name' | 'tags' | 'parts'>>

/** Loops of one style, which are made for each other. */
export function pack(theme: string, tempo: number, styles: readonly string[], key = 'Am') {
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
    song: (name: string, parts: readonly LoopPart[], more: More = {}) =>
      draft(name, ['originals'], parts, more),
  }
}
