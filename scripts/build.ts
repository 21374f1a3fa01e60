import { globSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { InlineConfig } from 'vite'

const packages = resolve(import.meta.dirname, '../packages')
const builtFrom = join(packages, 'studio/dist/.built-from')

/** The files that the app is made of, with their times and sizes. */
function listSources(): string {
  const files = globSync(['*/*.*', '*/{public,src}/**/*.*', '../package-lock.json'], { cwd: packages })
  return files
    .filter((file) => !file.startsWith('service'))
    .map((file) => {
      const { mtimeMs, size } = statSync(join(packages, file))
      return `${file} ${mtimeMs} ${size}\n`
    })
    .join('')
}

function readIfThere(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return undefined
  }
}

export async function buildApp(options: InlineConfig = {}) {
  // Anything else would put the development version of React into the app.
  process.env.NODE_ENV = 'production'
  const { build } = await import('vite')
  await build({ root: join(packages, 'studio'), configLoader: 'native', logLevel: 'warn', ...options })
}

/** Builds the app unless the last build was made from the very same files. */
export async function updateApp() {
  const sources = listSources()
  if (readIfThere(builtFrom) === sources) return
  console.log('Building the app …')
  await buildApp()
  writeFileSync(builtFrom, sources)
}
