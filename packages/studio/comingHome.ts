import { build, createServer, type HtmlTagDescriptor, type Plugin, type ResolvedConfig } from 'vite'

/** What users see before the scripts of the app are there, in each language. */
async function writeComingHome({ root }: ResolvedConfig): Promise<HtmlTagDescriptor[]> {
  const server = await createServer({
    root,
    configFile: false,
    logLevel: 'warn',
    appType: 'custom',
    server: { middlewareMode: true, watch: null, ws: false },
    optimizeDeps: { noDiscovery: true },
  })
  try {
    const { writeComingHome } = await server.ssrLoadModule('/src/main/writeComingHome.tsx')
    const written: Record<string, string> = await writeComingHome()
    return Object.entries(written).map(([lang, children]) => ({ tag: 'template', attrs: { lang }, children }))
  } finally {
    await server.close()
  }
}

/** The script that shows it, and nothing else of what that imports. */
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
        input: 'src/main/showComingHome.ts',
        treeshake: { moduleSideEffects: (id) => id.endsWith('/textScale.ts') },
        output: { format: 'iife' },
      },
    },
  })
  const [script] = 'output' in built ? built.output : []
  if (script?.type !== 'chunk') throw new Error('The build gave no script to show the first screen with.')
  return { tag: 'script', children: script.code }
}

/** Writes the frame of the user's projects into the page, where it shows before any other file has come. */
export function comingHome(): Plugin {
  let config: ResolvedConfig
  return {
    name: 'coming-home',
    apply: 'build',
    configResolved(resolved) {
      config = resolved
    },
    async transformIndexHtml() {
      const tags = [...(await writeComingHome(config)), await bundleScript(config)]
      return tags.map((tag) => ({ ...tag, injectTo: 'body-prepend' }))
    },
  }
}
