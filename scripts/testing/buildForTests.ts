import { execFile } from 'node:child_process'
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { TestProject } from 'vitest/node'
import { builtApp } from '../build.ts'

declare module 'vitest' {
  interface ProvidedContext {
    /** Where the app lies as people get it. */
    appFolder: string
  }
}

/**
 * Once for all tests of a run, those included that start the studio as people do: two builds at once would be in each
 * other's way. Answers how to clean up.
 */
export default async function buildForTests({ provide }: TestProject) {
  // Not in this process: it would leave the other tests with the React that people get.
  await promisify(execFile)(process.execPath, [join(import.meta.dirname, 'updateApp.ts')])
  // A copy, since somebody may go on working meanwhile.
  const appFolder = mkdtempSync(join(tmpdir(), 'quavella-app-'))
  cpSync(builtApp, appFolder, { recursive: true })
  provide('appFolder', appFolder)
  return () => rmSync(appFolder, { recursive: true })
}
