import { integer, list, number, optional, text, textForm, time } from '@quavella/qutils/codecs'
import { week } from '@quavella/qutils/durations'
import type { Json } from '@quavella/qutils/json'

const newFor = 2 * week

const types = { 1: 'audio', 2: 'midi' } as const
const statuses = ['private', 'pending', 'published', 'deleted'] as const
type LoopStatus = (typeof statuses)[number]

/** A row of the loop catalogue as plain data, which may pass between threads. */
export interface LoopRecord {
  readonly id: string
  readonly name: string
  /** Recorded audio or notes. */
  readonly type: 'audio' | 'midi' | ''
  readonly key: string
  /** 0 for a loop that is not to be stretched. */
  readonly bpm: number
  readonly lengthInBeats: number
  readonly isOneShot: boolean
  /** In small letters without accents. */
  readonly tags: readonly string[]
  readonly chords: readonly string[]
  /** In semitones. It can be transposed from there to 11 above; no row says anything else. */
  readonly lowestTransposition: number
  readonly status: LoopStatus | undefined
  /** Created in the fortnight before it was read. */
  readonly isNew: boolean
}

export function readLoopRecord(row: Json): LoopRecord {
  if (!Array.isArray(row) || row.length < 15) throw new TypeError(`Not a loop: ${JSON.stringify(row)}`)
  const created = optional(time).read(row[15])
  return {
    id: textForm.read(row[0]),
    name: text.read(row[1]),
    type: types[number.read(row[2]) as 1 | 2] ?? '',
    key: text.read(row[3]),
    bpm: number.read(row[4]),
    lengthInBeats: integer.read(row[5]) || 4,
    isOneShot: number.read(row[7]) === 1,
    tags: list(text).read(row[9]).map(toTag),
    chords: list(text).read(row[10]),
    lowestTransposition: -5,
    status: statuses[integer.read(row[13])],
    isNew: created !== undefined && Date.now() - created.getTime() < newFor,
  }
}

const toTag = (name: string) => name.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()
