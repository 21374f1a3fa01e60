/*
 * Puts together the styles, scripts, icons and fonts of the pages and serves them from memory. All
 * of it is read once, when the module loads: a missing file fails there, and a changed one shows
 * only after a restart. The addresses that pages get from assetPath carry a version taken from
 * these contents.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { takeOnTextSize } from '@quavella/acp_platform/takeOnTextSize'
import type { FastifyInstance } from 'fastify'
import { ServiceError } from '../requests/ServiceError.ts'
import { noteTrust, openSong, returnToApp, takeOnTheme } from './browserScript.ts'
import { calledByPage, connectPage } from './siteScript.ts'

/** The pages look like the app. */
const themes = join(import.meta.dirname, '../../../studio/src/ui/themes')
const fontFolder = dirname(fileURLToPath(import.meta.resolve('@fontsource-variable/figtree/wght.css')))
const font = (file: string) => readFileSync(join(fontFolder, file))
const style = (path: string) => readFileSync(path, 'utf8')
/** What the script calls comes with it. */
const run = (script: () => void, ...called: readonly unknown[]) => [`(${script})()`, ...called].join('\n')

const scripts = 'text/javascript; charset=utf-8'
const fonts = 'font/woff2'
/**
 * Scripts are the source text of functions, the first of them called at once. Its helpers may
 * follow that call because function declarations are hoisted, but one left out of the list is
 * undefined in the browser.
 */
const assets: Readonly<Record<string, readonly [type: string, content: string | Buffer]>> = {
  'site.css': [
    'text/css; charset=utf-8',
    [
      font('wght.css'),
      style(join(themes, 'tokens.css')),
      style(join(themes, 'type.css')),
      style(join(import.meta.dirname, 'site.css')),
    ].join('\n'),
  ],
  'theme.js': [scripts, run(takeOnTheme)],
  'text.js': [scripts, run(takeOnTextSize)],
  'site.js': [scripts, run(connectPage, ...calledByPage)],
  'return.js': [scripts, run(returnToApp)],
  'open.js': [scripts, run(openSong)],
  'trust.js': [scripts, run(noteTrust)],
  'icons.svg': ['image/svg+xml', style(join(themes, 'icons.svg'))],
  'files/figtree-latin-wght-normal.woff2': [fonts, font('files/figtree-latin-wght-normal.woff2')],
  'files/figtree-latin-ext-wght-normal.woff2': [fonts, font('files/figtree-latin-ext-wght-normal.woff2')],
}

const contents = Object.values(assets).map(([, content]) => content)
/**
 * One hash covers everything, so a change to any asset gives all of them new addresses.
 */
const version = contents
  .reduce((hash, content) => hash.update(content), createHash('sha256'))
  .digest('base64url')
  .slice(0, 10)

/** Changes with the content, so that browsers may keep it. */
export const assetPath = (name: string): string => `/static/site/${name}?${version}`

/** What pages need besides their markup. */
export function assetRoutes(service: FastifyInstance) {
  service.get<{ Params: { '*': string } }>(
    '/static/site/*',
    { config: { access: 'anybody' } },
    async ({ params }, reply) => {
      const name = params['*']
      // Only own keys count: "toString" would otherwise find what every object inherits. An
      // unknown name leaves the type undefined.
      const [type, content] = (Object.hasOwn(assets, name) && assets[name]) || []
      if (!type) throw new ServiceError('NotFoundException', 'There is no such file.')
      // Browsers may go a year without asking again, so changed content needs a new address.
      return reply.header('Cache-Control', 'public, max-age=31536000, immutable').type(type).send(content)
    },
  )
}
