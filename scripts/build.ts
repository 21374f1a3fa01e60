import { globSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, gzip } from 'node:zlib'
import type { InlineConfig } from 'vite'

const toBrotli = promisify<Buffer, Buffer>(brotliCompress)
const toGzip = promisify<Buffer, Buffer>(gzip)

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

/** Puts compressed copies beside the files, for the service to send instead. */
async function compressFiles(folder: string) {
  const files = globSync('**/*.{css,html,js,json,svg,txt,wasm,webmanifest}', { cwd: folder })
  const compress = async (file: string, extension: string, change: (content: Buffer) => Promise<Buffer>) => {
    const path = join(folder, file)
    await writeFile(path + extension, await change(await readFile(path)))
  }
  await Promise.all(files.flatMap((file) => [compress(file, '.br', toBrotli), compress(file, '.gz', toGzip)]))
}

export async function buildApp(options: InlineConfig = {}) {
  // Anything else would put the development version of React into the app.
  process.env.NODE_ENV = 'production'
  const { build } = await import('vite')
  const root = join(packages, 'studio')
  await build({ root, configLoader: 'native', logLevel: 'warn', ...options })
  await compressFiles(resolve(root, options.build?.outDir ?? 'dist'))
}

/** Builds the app unless the last build was made from the very same files. */
export async function updateApp() {
  const sources = listSources()
  if (readIfThere(builtFrom) === sources) return
  console.log('Building the app …')
  await buildApp()
  writeFileSync(builtFrom, sources)
}
