/*
 * Serves a small site over plain http, where a phone can fetch the studio's certificate and read
 * how to install it. The start page takes its language from the request's headers, puts the steps
 * for the phone's own system first and links to the app on the https port. The server comes back
 * configured but not listening, so the caller has to start and close it.
 */
import type { X509Certificate } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import fastify, { type FastifyInstance } from 'fastify'
import { assetRoutes } from '../pages/assets.ts'
import { drawWindow } from '../pages/drawDocument.ts'
import { type Html, html } from '../pages/html.ts'
import { sendPage } from '../pages/showing.ts'
import { checkOrigin } from '../requests/checkOrigin.ts'
import { sendError } from '../requests/ServiceError.ts'
import { certificateFile, type TrustTexts, trustTextsFor } from './trustTexts.ts'

const drawSteps = (device: string, steps: readonly Html[]) => html`<h2 class="title-large">${device}</h2>
<ol>${steps.map((step) => html`<li>${step}</li>`)}</ol>`

/** On a phone that trusts the studio, the page's script says so, and puts the steps away. */
function drawTrust(texts: TrustTexts, studio: string, isAndroid: boolean): Html {
  const apple = drawSteps('iPhone, iPad', texts.apple)
  const android = drawSteps('Android', texts.android)
  return html`<h1 class="headline-large">${texts.title}</h1>
<p hidden>${texts.isDone}</p>
<details open>
<summary>${texts.steps}</summary>
<p>${texts.purpose}</p>
${isAndroid ? [android, apple] : [apple, android]}
<p class="subdued">${texts.warning}</p>
</details>
<p><a class="button" data-theme-set="primary" href="${studio}/app/">${texts.open}</a></p>`
}

interface Studio {
  readonly hosts: readonly string[]
  readonly port: number
  readonly appFolder: string
  /**
   * Holds no private key, even when parsed from a text that has one, so its `raw` is the DER of
   * the certificate alone.
   */
  readonly authority: X509Certificate
}

/** Pages without https, on which phones learn to trust the studio, which speaks it on a port beside them. */
export function createTrustPages({ hosts, port, appFolder, authority }: Studio): FastifyInstance {
  const service = fastify({ frameworkErrors: sendError })
  service.setErrorHandler(sendError)
  checkOrigin(service, hosts)
  assetRoutes(service)
  service.get('/', async ({ hostname, headers }, reply) => {
    const studio = `https://${hostname}:${port}`
    const texts = trustTextsFor(headers['accept-language'])
    // Without this header, Apple's steps come first. Both lists are on the page either way.
    const body = drawTrust(texts, studio, /Android/.test(headers['user-agent'] ?? ''))
    const { language } = texts
    return sendPage(reply, drawWindow({ title: 'Quavella Studio', body, language, script: 'trust' }), studio)
  })
  // Read once, while the server is built, so a missing file fails here and not at a phone's
  // request.
  const icon = readFileSync(join(appFolder, 'icons/icon.svg'))
  service.get('/app/icons/icon.svg', async (_, reply) => reply.type('image/svg+xml').send(icon))
  // Both systems take it for what it is by this type.
  service.get(certificateFile, async (_, reply) =>
    reply.type('application/x-x509-ca-cert').send(authority.raw),
  )
  return service
}
