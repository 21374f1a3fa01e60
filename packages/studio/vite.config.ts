import { createHash } from 'node:crypto'
import { existsSync, globSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { firstPictures } from '@quavella/studio/main/first_picture/firstPictures'
import react from '@vitejs/plugin-react'
import { defineConfig, normalizePath, type Plugin } from 'vite'

const base = '/app/'
const packages = normalizePath(join(import.meta.dirname, '..'))
// The drawings of icons.svg come from this one.
const packageFolders = new Set([dirname(fileURLToPath(import.meta.resolve('lucide-static/package.json')))])

/** Remembers which packages go into the app. Vite's own licence list leaves out those of workers. */
const notePackages = (): Plugin => ({
  name: 'note-packages',
  moduleParsed({ id }) {
    const folder = /^[^\0].*\/node_modules\/(@[^/]+\/)?[^/]+/.exec(id)?.[0]
    if (folder) packageFolders.add(folder)
  },
})

function describeLicense(folder: string): string {
  const { name, version, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  const file = readdirSync(folder).find((entry) => /^(licen[sc]e|copying)/i.test(entry))
  return `${name} ${version} (${license})\n\n${file ? readFileSync(join(folder, file), 'utf8') : ''}`
}

/** What packages don't tell: whose sounds the studio has, and whose code lies in them compiled. */
const readNotices = (pattern: string): string[] =>
  globSync(`${packages}/${pattern}`)
    .sort()
    .map((file) => readFileSync(file, 'utf8').replaceAll(/^#+ /gm, ''))

const listLicenses = (): Plugin => ({
  name: 'list-licenses',
  generateBundle() {
    const source = [
      ...readNotices('service/seed/NOTICES.md'),
      ...[...packageFolders].sort().map(describeLicense),
      ...readNotices('acp_platform/src/codecs/notices/*.txt'),
    ].join(`\n${'-'.repeat(80)}\n\n`)
    this.emitFile({ type: 'asset', fileName: 'licenses.txt', source })
  },
})

/** Lets load beside the first script what it would ask for next. */
const preload = (): Plugin => ({
  name: 'preload',
  transformIndexHtml(_, { bundle = {} }) {
    const font = Object.keys(bundle).find((file) => file.includes('figtree-latin-wght-normal'))
    if (!font) return []
    const early = [
      { as: 'font', type: 'font/woff2', href: base + font, crossorigin: true },
      { as: 'fetch', href: `${base}settings.json`, crossorigin: 'use-credentials' },
      { as: 'fetch', href: '/static/mobile-studio/minimum-version.json', crossorigin: true },
    ]
    return early.map((attrs) => ({ tag: 'link', attrs: { rel: 'preload', ...attrs }, injectTo: 'head' }))
  },
})

/** Tells the app which files it is made of, for starts without a network. */
const listFiles = (): Plugin => ({
  name: 'list-files',
  writeBundle({ dir = '' }) {
    // Hardly anybody has a database for this one to read, or looks at the demo.
    const unlisted = ['service-worker.js', '**/*sqlite3*', '**/*{.demo,TamaroDemo}*']
    const files = globSync('**/*.*', { cwd: dir, exclude: unlisted }).map((file) => {
      const hash = createHash('sha256').update(readFileSync(join(dir, file)))
      return [normalizePath(file), `sha256-${hash.digest('base64')}`]
    })
    writeFileSync(join(dir, 'build-files.json'), JSON.stringify(Object.fromEntries(files.sort())))
  },
})

// Error texts name classes.
const minify = { mangle: { keepNames: { class: true, function: false } } }
/**
 * Compressed as well, a function that has only one caller is made anew with each call. In the audio thread that leaves ten
 * times as much waste behind, and to collect it holds sound up.
 */
const minifyWorker = { ...minify, compress: false }

/** Tells whether a module lies in one of these places. Without one of them there is no build. */
function liesIn(...places: readonly string[]): (id: string) => boolean {
  const paths = places.map((place) => `${packages}/${place}`)
  const lost = paths.find((path) => !existsSync(path))
  if (lost) throw new Error(`The build looks for modules in ${lost}, which is not there.`)
  return (id) => paths.some((path) => normalizePath(id).startsWith(path))
}

const isForSongs = liesIn(
  'acp_platform/src/storage/KorvaneStorageManagerFactory.ts',
  'studio/src/services/',
  'studio/src/song/',
)
const isForLater = liesIn(
  'studio/src/song/import/',
  'studio/src/song/loops/',
  'studio/src/song/previews/',
  'studio/src/song/timestretch/',
)

/**
 * What one place of the app needs comes in one piece, with all that it imports and no earlier piece has. Left to
 * itself, the build makes a hundred small ones.
 */
const chunks = {
  // Comes with the first script, as long as that needs it.
  start: liesIn('studio/src/screens/account/start'),
  ModalHost: liesIn('studio/src/ui/modal/ModalHost.tsx'),
  // Each of these runs by itself as soon as it is there: all at once, they would hold up the page.
  project: liesIn('qproject/src/project/Project.ts'),
  platform: liesIn('acp/src/AudioCreationPlatform.ts'),
  song: (id: string) => isForSongs(id) && !isForLater(id),
  organizer: liesIn('studio/src/screens/organizer/home/', 'studio/src/screens/organizer/projects/'),
  studio: liesIn('studio/src/screens/studio/', 'studio/src/screens/studio_session/', 'studio/src/song/'),
  login: liesIn('studio/src/screens/account/login/'),
}

/** Which of them each page needs that may come first. */
const pages = { start: 'start', home: 'organizer', studio: 'studio', emptyStudio: 'studio' } satisfies Record<
  string,
  keyof typeof chunks
>

/** On a busy machine the builder's timings would be the first thing that a newcomer reads. */
const checks = { bundlerTimings: false }

export default defineConfig({
  base,
  // Only a worker imports this. Found as late as that, it would reload the page.
  optimizeDeps: { include: ['wasm-media-encoders'] },
  plugins: [react(), notePackages(), listLicenses(), preload(), firstPictures(pages), listFiles()],
  worker: {
    format: 'es',
    plugins: () => [notePackages()],
    rolldownOptions: { checks, output: { minify: minifyWorker } },
  },
  build: {
    assetsDir: 'immutable',
    // Colours that follow the theme of the app, and not only that of the device.
    cssTarget: ['chrome123', 'firefox120', 'safari17.5'],
    rolldownOptions: {
      checks,
      input: ['index.html', 'src/main/serviceWorker.ts'],
      output: {
        minify,
        codeSplitting: {
          groups: [
            // The service worker has to be a file of its own.
            { name: 'index', tags: ['$initial'], test: /^(?!.*serviceWorker)/ },
            ...Object.entries(chunks).map(([name, test]) => ({ name, test })),
          ],
        },
        // The browser then compiles it while it loads, and not when the user opens the first sheet.
        postBanner: ({ name }) => (name === 'ModalHost' ? '//# allFunctionsCalledOnLoad' : ''),
        entryFileNames: ({ name }) =>
          name === 'serviceWorker' ? 'service-worker.js' : 'immutable/[name]-[hash].js',
      },
    },
  },
})
