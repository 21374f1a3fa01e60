import { readFileSync } from 'node:fs'
import type { JsonObject } from '@quavella/qutils/json'

/** One form, or more, of every command that stands in journals: other clients and old projects depend on them. */
export const journalForms: readonly string[] = readFileSync(
  new URL('../project_management/journalForms.jsonl', import.meta.url),
  'utf8',
)
  .trim()
  .split('\n')

/** What the service's record of a project says, and no stored project. */
const ofIdentity = /^(SetProject(Id|Version|Title|ForkOnSave)|Clear(ForkOnSave|OpenedOldVersion))$/

/** Those of commands that change what is stored of a project. */
export const contentForms: readonly JsonObject[] = journalForms
  .map((form) => JSON.parse(form))
  .filter(({ type }) => !ofIdentity.test(type))
