import type { LoopRow } from '@quavella/qv_api_client/contract/catalogue'

export interface LoopFields {
  /** Told by the name unless given: songs know a loop by it. */
  readonly id?: string
  readonly name: string
  readonly tags: readonly string[]
  /** 0 is never stretched. */
  readonly tempo: number
  readonly beats: number
  /** "" for none. */
  readonly key: string
  readonly isNotes?: boolean
  readonly chords?: readonly string[]
}

/** No loop is new for having been made: those that shall be say so. */
const born = '2026-01-05T00:00:00Z'

const loopId = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')

export const toRow = ({ id, name, tags, tempo, beats, key, isNotes, chords = [] }: LoopFields): LoopRow => [
  id ?? loopId(name),
  name,
  isNotes ? 2 : 1,
  key,
  tempo,
  beats,
  '',
  tempo === 0 ? 1 : 0,
  0,
  [...tags],
  [...chords],
  null,
  0,
  2,
  0,
  born,
]
