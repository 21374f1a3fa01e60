import {
  build,
  createServer,
  type HtmlTagDescriptor,
  type IndexHtmlTransformContext,
  type Plugin,
  type ResolvedConfig,
} from 'vite'

type Bundle = NonNullable<IndexHtmlTransformContext['bundle']>

/** By the name of the page that shows first. */
const screens = {
  home: 'organizer/home/HomeContainer.tsx',
  studio: 'studio/StudioContainer.tsx',
  emptyStudio: 'studio/StudioContainer.tsx',
}

/** The scripts without which a screen can't run, in the order in which they do, after that of the page itself. */
function scriptsOf(screen: string, bundle: Bundle): string[] {
  const scripts = new Set<string>()
  const add = (file: string) => {
    const chunk = bundle[file]
    if (chunk?.type !== 'chunk' || chunk.isEntry || scripts.has(file)) return
    chunk.imports.forEach(add)
    scripts.add(file)
  }
  for (const [file, chunk] of Object.entries(bundle))
    if (chunk.type === 'chunk' && chunk.moduleIds.some((id) => id.endsWith(screen))) add(file)
  return [...scripts]
}

/** Lets the browser fetch them beside the page's own, which comes first. */
function writePreloads({ base }: ResolvedConfig, bundle: Bundle): HtmlTagDescriptor[] {
  const link = (file: string) =>
    `<link rel="modulepreload" fetchpriority="low" crossorigin href="${base}${file}">`
  return Object.entries(screens).map(([name, screen]) => ({
    tag: 'script',
    attrs: { type: 'text/html', 'data-scripts': name },
    children: scriptsOf(screen, bundle).map(link).join(''),
  }))
}

/** What users see before the scripts of the app are there, in each language. */
async function writeComingPages({ root }: ResolvedConfig): Promise<HtmlTagDescriptor[]> {
  const server = await createServer({
    root,
    configFile: false,
    logLevel: 'warn',
    appType: 'custom',
    server: { middlewareMode: true, watch: null, ws: false },
    optimizeDeps: { noDiscovery: true },
  })
  try {
    const { writeComingPages } = await server.ssrLoadModule('/src/main/writeComingPages.tsx')
    return await writeComingPages()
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
        input: 'src/main/showComingPage.ts',
        treeshake: { moduleSideEffects: (id) => id.endsWith('/textScale.ts') },
        output: { format: 'iife' },
      },
    },
  })
  const [script] = 'output' in built ? built.output : []
  if (script?.type !== 'chunk') throw new Error('The build gave no script to show the first screen with.')
  return { tag: 'script', children: script.code }
}

/** Writes the frames of the projects and of the studio into the page, where they show before any other file has come. */
export function comingPages(): Plugin {
  let config: ResolvedConfig
  return {
    name: 'coming-pages',
    apply: 'build',
    configResolved(resolved) {
      config = resolved
    },
    async transformIndexHtml(_, { bundle = {} }) {
      const pages = await writeComingPages(config)
      const tags = [...pages, ...writePreloads(config, bundle), await bundleScript(config)]
      return tags.map((tag) => ({ ...tag, injectTo: 'body-prepend' }))
    },
  }
}
