/*
 * Runs Vitest in a child Node process and blocks until it ends.
 */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { provideChromium } from './chromium.ts'

/** Shows Vitest's own output and gives its exit code. */
export function runVitest(args: readonly string[]): number {
  const vitest = join(import.meta.dirname, '../node_modules/vitest/vitest.mjs')
  const { status } = spawnSync(process.execPath, [vitest, ...args], {
    stdio: 'inherit',
    env: { ...process.env, QUAVELLA_CHROMIUM: provideChromium() },
  })
  // The status is null when a signal ended Vitest, which counts as failure.
  return status ?? 1
}
