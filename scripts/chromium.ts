import { findProgram, installPackages } from './debianPackages.ts'

/** The browser for the tests: the one that the setting QUAVELLA_CHROMIUM names, else the first on PATH. */
export const findChromium = (): string | undefined =>
  process.env.QUAVELLA_CHROMIUM ||
  findProgram('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable')

/** Finds Chromium, or installs it where that needs no question. */
export function provideChromium(): string {
  const found = findChromium()
  if (found) return found
  installPackages('Chromium', ['chromium'])
  const installed = findChromium()
  if (installed) return installed
  throw new Error('The tests need Chromium: install it, or name it in QUAVELLA_CHROMIUM.')
}
