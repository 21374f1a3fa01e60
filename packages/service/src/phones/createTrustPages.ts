import type { X509Certificate } from 'node:crypto'
import fastify, { type FastifyInstance } from 'fastify'
import { assetRoutes } from '../pages/assets.ts'
import { drawWindow } from '../pages/drawDocument.ts'
import { type Html, html } from '../pages/html.ts'
import { sendPage } from '../pages/showing.ts'
import { checkOrigin } from '../requests/checkOrigin.ts'
import { sendError } from '../ServiceError.ts'

const file = '/quavella-studio.crt'

const apple = html`<h2 class="title-large">iPhone and iPad</h2>
<ol>
<li>In Safari, <a href="${file}">load the certificate</a> and tap “Allow”.</li>
<li>Open the Settings, tap “Profile Downloaded” and then “Install”.</li>
<li>In the Settings under General, About, Certificate Trust Settings, switch “Quavella Studio” on.</li>
</ol>`

const android = html`<h2 class="title-large">Android</h2>
<ol>
<li>In Chrome, <a href="${file}">load the certificate</a>.</li>
<li>Open the Settings, search for “CA certificate”, tap it and then “Install anyway”.</li>
<li>Choose the file “quavella-studio.crt”.</li>
</ol>`

const drawSteps = (address: string, isAndroid: boolean): Html => html`
<h1 class="headline-large">Quavella Studio on this phone</h1>
<p>Your phone doesn’t know this studio yet. Three steps, once, and it gives the app the microphone, a place on the home screen, and songs without a connection.</p>
${isAndroid ? [android, apple] : [apple, android]}
<p><a class="button" data-theme-set="primary" href="${address}">Open the studio</a></p>
<p class="aside">Take these steps only in a network that you trust. The certificate counts for this studio and for no website. Without it, the browser warns of the studio, and keeps some things from it.</p>`

/** Pages without https, on which phones learn to trust the studio, which speaks it on a port beside them. */
export function createTrustPages(
  hosts: readonly string[],
  studioPort: number,
  authority: X509Certificate,
): FastifyInstance {
  const service = fastify({ frameworkErrors: sendError })
  service.setErrorHandler(sendError)
  checkOrigin(service, hosts)
  assetRoutes(service)
  service.get('/', async ({ hostname, headers }, reply) => {
    const body = drawSteps(
      `https://${hostname}:${studioPort}/app/`,
      /Android/.test(headers['user-agent'] ?? ''),
    )
    return sendPage(reply, drawWindow({ title: 'Quavella Studio', body }))
  })
  // Both systems take it for what it is by this type.
  service.get(file, async (_, reply) => reply.type('application/x-x509-ca-cert').send(authority.raw))
  return service
}
