/*
 * Checks that a broken command can't leave a project that fails to be stored and opened again. A
 * base project is built once from the journal forms. Each form then yields many broken commands,
 * and each of those runs on the base project, followed by edits that calculate with what it left.
 * The result is written, migrated, read and written again, and both texts must match.
 */
import type { Command } from '@quavella/freedux/Command'
import { Project } from '@quavella/qproject/project/Project'
import { encodeJson, type Json, type JsonObject } from '@quavella/qutils/json'
import { beforeAll, expect, test } from 'vitest'
import { FxDefinitionsState } from '../fx_registry/FxDefinitionsState.ts'
import { SoftwareInstrumentDefinitionsState } from '../instrument_registry/SoftwareInstrumentDefinitionsState.ts'
import { createHistoryStore } from '../testing/historyStore.ts'
import { journalForms } from '../testing/journalForms.ts'
import { projectOf } from '../testing/projectStore.ts'
import '../testing/quietLog.ts'
import { spoil } from '../testing/spoil.ts'
import { SetProject } from './commands/projectCommands.ts'
import { migrateProject } from './stored/migrateProject.ts'
import { readProject } from './stored/readProject.ts'
import { writeProject } from './stored/writeProject.ts'

const noValues = [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, undefined, null]

const { store, marshaller } = await createHistoryStore()
const read = (form: Json) => marshaller.unmarshal([form as JsonObject])[0] as Command<unknown>
/**
 * A broken command may be refused, so a rejection is swallowed; what counts is the project
 * afterwards.
 */
const perform = (command: Command<unknown>) => store.perform(command, 'persist', 'Edit').catch(() => {})
const write = (project: Project) => encodeJson(writeProject(project))

const registries = {
  fxDefinitions: FxDefinitionsState.empty,
  instrumentDefinitions: SoftwareInstrumentDefinitionsState.empty,
}
const reopen = (stored: string) => readProject(Project.empty, migrateProject(JSON.parse(stored)), registries)

/**
 * Matches the end of the text, so type must be the last member of a form. Without a match
 * JSON.parse gets undefined and throws.
 */
const formOf = (type: string): JsonObject =>
  JSON.parse(journalForms.find((form) => form.endsWith(`"type":"${type}"}`)) as string)

let project: Project
beforeAll(async () => {
  const tracks = { a: 't', n: 'd', v: 'f' }
  for (const [trackId, typeCode] of Object.entries(tracks)) {
    await perform(read({ ...formOf('AddTrack'), trackId, typeCode }))
  }
  for (const form of journalForms) {
    // The pattern tests only the start of the type, so SetProjectTitle and its like are left out
    // along with the forms that remove or clear.
    if (!/"type":"(Remove|Clear|SetProject)/.test(form)) await perform(read(JSON.parse(form)))
  }
  project = projectOf(store)
  // perform hides failures, so this shows that the setup did build something.
  expect(project.trackRegions).toHaveLength(3)
})

/** Edits that work out new numbers from what is there. */
const later = [
  { type: 'SetBpm', newBpm: 77 },
  { ...formOf('StretchRegions'), deltaValue: 1 },
  { ...formOf('TrimRegionStarts'), regionIds: ['r'], deltaValue: 0.5 },
  { ...formOf('MoveRegions'), regionIds: ['r'], trackDelta: 0 },
].map(read)

const forms = journalForms.map((form) => JSON.parse(form)).map((form) => [form.type, form] as const)
test.each(forms)('whatever %s holds, the project can be stored and opened', async (_, form) => {
  const commands = [...spoil(form)].flatMap((spoilt) => {
    try {
      return read(spoilt)
    } catch {
      return []
    }
  })
  for (const name of Object.keys(read(form))) {
    // Values set on a finished command get past the codecs: a command with two fields yields ten
    // more here, five for each field.
    for (const value of noValues) commands.push(Object.assign(read(form), { [name]: value }))
  }
  for (const command of commands) {
    // Without the catch of perform, a failed reset fails the test instead of leaving the previous
    // broken project in place.
    await store.perform(new SetProject(project), 'persist')
    for (const edit of [command, ...later]) await perform(edit)
    const stored = write(projectOf(store))
    expect(write(reopen(stored)), String(command)).toBe(stored)
  }
})
