import { readFileSync } from 'node:fs'

/** One form, or more, of every command that stands in journals: other clients and old projects depend on them. */
export const journalForms: readonly string[] = readFileSync(
  new URL('../project_management/journalForms.jsonl', import.meta.url),
  'utf8',
)
  .trim()
  .split('\n')
