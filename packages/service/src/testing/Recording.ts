import { writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { lacksPlaces } from '@quavella/acp/history/additions'
import { findSwitches } from '@quavella/acp/history/historyCommands'
import { writeProject } from '@quavella/acp/project_management/stored/writeProject'
import '@quavella/acp/testing/quietLog'
import { encodeJson, isObject, type Json, type JsonObject } from '@quavella/qutils/json'
import type { StoredEntry } from '../journal/Journal.ts'
import { readEntry, replayJournal } from '../journal/replayJournal.ts'
import type { Snapshot } from '../journal/Snapshots.ts'

/** What was done to a project at random, and what came of it. */
export interface Recording {
  /** With it a test makes the same choices again. */
  readonly seed: number
  readonly entries: readonly StoredEntry[]
  readonly snapshots: readonly Pick<Snapshot, 'number' | 'data'>[]
  /** The project as each person had it in the end. */
  readonly people: Readonly<Record<string, string>>
}

/** When the check fails, what was recorded stays in the folder for temporary files, and the error names it. */
export async function keepIfFailing(record: () => Recording, check: () => Promise<void>): Promise<void> {
  try {
    await check()
  } catch (error) {
    const recording = record()
    const file = join(tmpdir(), `quavella-${recording.seed}.json`)
    writeFileSync(file, JSON.stringify(recording))
    const message = error instanceof Error ? error.message : error
    throw new Error(`${message}\nLook at it again: npm run soak -- ${file}`, { cause: error })
  }
}

/** Whose song is another one than the journal gives, and where; also for those who begin at a snapshot. */
export async function findDifferences({ entries, snapshots, people }: Recording): Promise<string[]> {
  const journal = entries.map(readEntry)
  const play = async (stored: string | null, first: number) =>
    encodeJson(writeProject(await replayJournal('song', stored ?? undefined, journal.slice(first))))
  const expected = await play(null, 0)
  const projects = new Map(Object.entries(people))
  for (const { number, data } of snapshots) {
    // Nobody opens a snapshot when something in it has been undone since, or something from before it is back.
    const later = journal.slice(number)
    const ids = new Set(later.map(({ id }) => id))
    const isWhole = !data || !lacksPlaces(JSON.parse(data), later)
    if (isWhole && findSwitches(later).every(({ journalEntryId }) => ids.has(journalEntryId))) {
      projects.set(`From snapshot ${number}`, await play(data, number))
    }
  }
  return [...projects].flatMap(([name, stored]) => {
    const [first] = stored === expected ? [] : compare(songOf(stored), songOf(expected), '')
    return first === undefined ? [] : `${name}: ${first}`
  })
}

/** With its content in place of the names. Where the service has that, snapshots tell sooner than the journal. */
function songOf(stored: string): JsonObject {
  const { datas } = JSON.parse(stored)
  return JSON.parse(stored, (name, value) => {
    if (name === 'datas') return undefined
    const isName = /^(data|video_data|transcript_client)_id$/.test(name)
    return isName ? { ...datas[value], server_id: null } : value
  })
}

function* compare(one: Json | undefined, other: Json | undefined, path: string): Generator<string> {
  if (isObject(one) && isObject(other)) {
    for (const name of Object.keys({ ...one, ...other }))
      yield* compare(one[name], other[name], `${path}.${name}`)
    return
  }
  const [left, right] = [JSON.stringify(one), JSON.stringify(other)]
  if (left !== right) yield `${path} is ${left}, not ${right}`
}
