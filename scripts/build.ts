import { globSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { type BrotliOptions, brotliCompress, constants, gzip } from 'node:zlib'
import type { InlineConfig } from 'vite'

const toBrotli = promisify<Buffer, BrotliOptions, Buffer>(brotliCompress)
const toGzip = promisify<Buffer, Buffer>(gzip)

const packages = resolve(import.meta.dirname, '../packages')
/** Where the app lies from which people get it. */
export const builtApp = join(packages, 'studio/dist')
const builtFrom = join(builtApp, '.built-from')

/** The files that the app is made of, with their times and sizes. */
function listSources(): string {
  const files = globSync(['*/*.*', '*/{public,src}/**/*.*', '../package-lock.json'], { cwd: packages })
  return [...files.filter((file) => !file.startsWith('service')), 'service/seed/NOTICES.md']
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
async function compressFiles(folder: string, effort: number) {
  const options = { params: { [constants.BROTLI_PARAM_QUALITY]: effort } }
  const files = globSync('**/*.{css,html,js,json,svg,txt,wasm,webmanifest}', { cwd: folder })
  const compress = async (file: string, extension: string, change: (content: Buffer) => Promise<Buffer>) => {
    const path = join(folder, file)
    await writeFile(path + extension, await change(await readFile(path)))
  }
  const compressed = files.flatMap((file) => [
    compress(file, '.br', (content) => toBrotli(content, options)),
    compress(file, '.gz', toGzip),
  ])
  await Promise.all(compressed)
}

/** The best compression keeps a processor busy for 13 seconds, which are only worth it for people. */
export async function buildApp(options: InlineConfig = {}, compressionEffort = 5) {
  // Anything else would put the development version of React into the app.
  process.env.NODE_ENV = 'production'
  const { build } = await import('vite')
  const root = join(packages, 'studio')
  await build({ root, configLoader: 'native', logLevel: 'warn', ...options })
  await compressFiles(resolve(root, options.build?.outDir ?? 'dist'), compressionEffort)
}

/** Builds the app unless the last build was made from the very same files. */
export async function updateApp() {
  const sources = listSources()
  if (readIfThere(builtFrom) === sources) return
  console.log('Building the app …')
  await buildApp({}, constants.BROTLI_MAX_QUALITY)
  writeFileSync(builtFrom, sources)
}
