import { execFile } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { TestProject } from 'vitest/node'

declare module 'vitest' {
  interface ProvidedContext {
    /** Where the app lies as people get it. */
    appFolder: string
  }
}

/** Once for all tests of a run. Answers how to clean up. */
export default async function buildForTests({ provide }: TestProject) {
  const appFolder = mkdtempSync(join(tmpdir(), 'quavella-app-'))
  // Not in this process: it would leave the other tests with the React that people get.
  await promisify(execFile)(process.execPath, [join(import.meta.dirname, 'buildInto.ts'), appFolder])
  provide('appFolder', appFolder)
  return () => rmSync(appFolder, { recursive: true })
}
