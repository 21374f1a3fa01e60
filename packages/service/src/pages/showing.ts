import { type Codecs, record, type Values } from '@quavella/qutils/codecs'
import { isObject } from '@quavella/qutils/json'
import { errorStatus } from '@quavella/qv_api_client/contract/errors'
import type { FastifyError, FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { Entrance } from '../accounts/Entrance.ts'
import { addRoutes, type Route } from '../requests/answering.ts'
import { read } from '../requests/read.ts'
import { describeError, ServiceError } from '../requests/ServiceError.ts'
import { type Html, html } from './html.ts'
import { View } from './View.ts'

export type PageScript = 'site' | 'return' | 'open' | 'trust'

export interface Content {
  readonly title: string
  readonly body: Html
  /** English, unless it says another. */
  readonly language?: string
  readonly script?: PageScript
  /** For a page that the app opens on top of its own, with a way back. In there it leads nowhere else. */
  readonly isAside?: true
}

/** A page of the website, with the form on it if there is one. */
interface Page<Parts, Fields extends Codecs> {
  readonly path: string
  /** Signed-in users only, unless it says "anybody". */
  readonly access?: 'anybody'
  readonly show: (view: View, parts: Parts) => Content | Promise<Content>
  readonly fields?: Fields
  /** Bytes that the form may have. */
  readonly bodyLimit?: number
  /** Takes the form and gives the address to go on to. */
  readonly submit?: (
    fields: Values<Fields>,
    request: FastifyRequest,
    parts: Parts,
    reply: FastifyReply,
  ) => string | Promise<string>
}

/** What stands around the content of pages. */
export type Frame = (content: Content, request: FastifyRequest) => Html

const policy = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self'",
  "img-src 'self'",
  "font-src 'self'",
  "media-src 'self'",
  "form-action 'self'",
  "base-uri 'none'",
].join('; ')

/** The page's script may ask this service, and another one. */
export function sendPage(reply: FastifyReply, document: Html, other = ''): FastifyReply {
  return reply
    .headers({
      'Content-Security-Policy': `${policy}; connect-src 'self' ${other}; frame-ancestors 'self'`,
      'X-Content-Type-Options': 'nosniff',
      // Some addresses hold secrets.
      'Referrer-Policy': 'same-origin',
      'Cache-Control': 'no-store',
    })
    .type('text/html; charset=utf-8')
    .send(`<!doctype html>\n${document.text}`)
}

export const describeFailure = (message: string): Content => ({
  title: 'This didn’t work',
  body: html`<h1 class="headline-large">This didn’t work</h1><p>${message}</p>
<p><a class="button" href="/">To the start page</a></p>`,
})

export interface Site {
  readonly entrance: Entrance
  readonly frame: Frame
}

/** What every page works with. */
export interface PageParts {
  readonly site: Site
}

/** Gives a function that shows a page, a row in a list: `show({ path: '/update', show: () => ({ title, body }) })`. */
export const showing =
  <Parts extends PageParts>() =>
  <const Fields extends Codecs>(page: Page<Parts, Fields>): Route<Parts> => {
    const { path, access, show, fields, submit, bodyLimit = 65_536 } = page
    const options = {
      config: { ...(access && { access }), tokenOptional: 'in the form' },
      bodyLimit,
    } as const
    const codec = record(fields ?? ({} as Fields))

    return (service, parts) => {
      const { entrance, frame } = parts.site
      const display = async (view: View, reply: FastifyReply) =>
        sendPage(reply, frame(await show(view, parts), view.request))

      service.get(path, options, (request, reply) => display(new View(request, reply, entrance), reply))
      if (!submit) return
      service.post(path, options, async (request, reply) => {
        try {
          return reply.redirect(await submit(read(codec, request.body), request, parts, reply), 303)
        } catch (error) {
          if (!(error instanceof ServiceError) || error.name === 'LoginRequiredException') throw error
          const { message, errors = {} } = error
          const sent = isObject(request.body) ? request.body : {}
          reply.code(errorStatus[error.name])
          return display(new View(request, reply, entrance, { fields: sent, message, errors }), reply)
        }
      })
    }
  }

/** Adds a list of pages, which work with the same parts. What goes wrong is told on a page, too. */
export function addPages<Parts extends PageParts>(
  service: FastifyInstance,
  pages: readonly Route<Parts>[],
  parts: NoInfer<Parts>,
) {
  service.register(async (service) => {
    service.setErrorHandler((error: FastifyError | ServiceError, request, reply) => {
      if (error instanceof ServiceError && error.name === 'LoginRequiredException') {
        return reply.redirect(`/login?next=${encodeURIComponent(request.url)}`, 303)
      }
      const { status, body } = describeError(error, request)
      return sendPage(reply.code(status), parts.site.frame(describeFailure(body.message), request))
    })
    addRoutes(service, pages, parts)
  })
}
