/*
 * Runs updateApp as a process of its own, which buildForTests.ts starts.
 */
import { updateApp } from '../build.ts'

await updateApp()
