import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** The browser for the tests: the one that the setting QUAVELLA_CHROMIUM names, else the first on PATH. */
export function findChromium(): string | undefined {
  const set = process.env.QUAVELLA_CHROMIUM
  if (set) return set
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable)
}

/** Finds Chromium, or installs it where that needs no question: on Debian, as root. */
export function provideChromium(): string {
  const found = findChromium()
  if (found) return found
  if (existsSync('/etc/debian_version') && process.getuid?.() === 0) {
    console.log('Installing Chromium …')
    for (const step of [['update'], ['install', '--yes', '--no-install-recommends', 'chromium']]) {
      spawnSync('apt-get', ['--quiet', '--quiet', ...step], { stdio: ['ignore', 'ignore', 'inherit'] })
    }
  }
  const installed = findChromium()
  if (installed) return installed
  throw new Error('The tests need Chromium: install it, or name it in QUAVELLA_CHROMIUM.')
}
