import {
  build,
  createServer,
  type HtmlTagDescriptor,
  type IndexHtmlTransformContext,
  type Plugin,
  type ResolvedConfig,
} from 'vite'
import { supportedAppLocales } from '../../i18n/locale_activation.ts'
import type { NextPage } from './nextPage.ts'

type Bundle = NonNullable<IndexHtmlTransformContext['bundle']>

/** The script of each page that may come first, by the name that the build gives it. */
type Scripts = Readonly<Record<NextPage, string>>

/** The files of these scripts and of all that they need, in the order in which they run, after that of the page itself. */
function filesOf(names: readonly string[], bundle: Bundle): string[] {
  const files = new Set<string>()
  const add = (file: string) => {
    const chunk = bundle[file]
    if (chunk?.type !== 'chunk' || chunk.isEntry || files.has(file)) return
    chunk.imports.forEach(add)
    files.add(file)
  }
  for (const name of names)
    for (const [file, chunk] of Object.entries(bundle)) if (chunk.name === name) add(file)
  return [...files]
}

/** Lets the browser fetch them beside the page's own, which comes first. */
function writePreloads({ base }: ResolvedConfig, scripts: Scripts, bundle: Bundle): HtmlTagDescriptor[] {
  const link = (file: string) =>
    `<link rel="modulepreload" fetchpriority="low" crossorigin href="${base}${file}">`
  return supportedAppLocales.flatMap((lang) => {
    const texts = `strings_${lang.replace('-', '_')}`
    return Object.entries(scripts).map(([page, script]) => ({
      tag: 'script',
      attrs: { type: 'text/html', 'data-name': `${page}-scripts`, lang },
      children: filesOf([texts, script], bundle).map(link).join(''),
    }))
  })
}

/** What users see before the scripts of the app are there, in each language. */
async function drawPictures({ root, base }: ResolvedConfig): Promise<HtmlTagDescriptor[]> {
  const server = await createServer({
    root,
    base,
    configFile: false,
    logLevel: 'warn',
    appType: 'custom',
    server: { middlewareMode: true, watch: null, ws: false },
    optimizeDeps: { noDiscovery: true },
  })
  try {
    const { writePictures } = await server.ssrLoadModule('/src/main/first_picture/writePictures.tsx')
    return await writePictures()
  } finally {
    await server.close()
  }
}

/** The script that shows one of them, and nothing else of what that imports. */
async function bundleScript({ root, base }: ResolvedConfig): Promise<HtmlTagDescriptor> {
  const built = await build({
    root,
    base,
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    build: {
      write: false,
      rolldownOptions: {
        checks: { bundlerTimings: false },
        input: 'src/main/first_picture/showPicture.ts',
        treeshake: { moduleSideEffects: (id) => id.endsWith('/textScale.ts') },
        output: { format: 'iife' },
      },
    },
  })
  const [script] = 'output' in built ? built.output : []
  if (script?.type !== 'chunk') throw new Error('The build gave no script to show the first screen with.')
  return { tag: 'script', children: script.code }
}

/** Writes pictures of the pages that may come first into the page, where they show before any other file has come. */
export function firstPictures(scripts: Scripts): Plugin {
  let config: ResolvedConfig
  return {
    name: 'first-pictures',
    apply: 'build',
    configResolved(resolved) {
      config = resolved
    },
    async transformIndexHtml(_, { bundle = {} }) {
      const pictures = await drawPictures(config)
      const tags = [...pictures, ...writePreloads(config, scripts, bundle), await bundleScript(config)]
      return tags.map((tag) => ({ ...tag, injectTo: 'body-prepend' }))
    },
  }
}
