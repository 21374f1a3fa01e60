import { build, createServer, type HtmlTagDescriptor, type Plugin, type ResolvedConfig } from 'vite'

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
    async transformIndexHtml() {
      const tags = [...(await writeComingPages(config)), await bundleScript(config)]
      return tags.map((tag) => ({ ...tag, injectTo: 'body-prepend' }))
    },
  }
}
