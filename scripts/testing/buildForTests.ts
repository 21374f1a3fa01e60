import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { buildApp } from '../build.ts'

declare module 'vitest' {
  interface ProvidedContext {
    /** Where the app lies as people get it. */
    appFolder: string
  }
}

/** Once for all tests of a run. Answers how to clean up. */
export default async function buildForTests({ provide }: TestProject) {
  const appFolder = mkdtempSync(join(tmpdir(), 'quavella-app-'))
  await buildApp({ build: { outDir: appFolder, emptyOutDir: true }, logLevel: 'error' })
  provide('appFolder', appFolder)
  return () => rmSync(appFolder, { recursive: true })
}
