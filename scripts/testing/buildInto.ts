/*
 * Builds the app into the folder given as argument, emptied beforehand.
 */
import { buildApp } from '../build.ts'

const [, , outDir = 'dist'] = process.argv
await buildApp({ build: { outDir, emptyOutDir: true }, logLevel: 'error' })
