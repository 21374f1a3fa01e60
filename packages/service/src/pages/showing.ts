import { type Codecs, record, type Values } from '@quavella/qutils/codecs'
import { isObject } from '@quavella/qutils/json'
import { errorStatus } from '@quavella/qv_api_client/contract/errors'
import type { FastifyError, FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { Entrance } from '../accounts/Entrance.ts'
import { read } from '../requests/read.ts'
import { describeError, ServiceError } from '../ServiceError.ts'
import { type Html, html } from './html.ts'
import { View } from './View.ts'

export interface Content {
  readonly title: string
  readonly body: Html
  readonly script?: 'site' | 'return'
}

/** A page of the website, with the form on it if there is one. */
export interface Page<Fields extends Codecs> {
  readonly path: string
  /** Signed-in users only, unless it says "anybody". */
  readonly access?: 'anybody'
  readonly show: (view: View) => Content | Promise<Content>
  readonly fields?: Fields
  /** Takes the form and gives the address to go on to. */
  readonly submit?: (
    fields: Values<Fields>,
    request: FastifyRequest,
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
  "connect-src 'self'",
  "form-action 'self'",
  "base-uri 'none'",
].join('; ')

function send(reply: FastifyReply, document: Html): FastifyReply {
  return reply
    .headers({
      'Content-Security-Policy': `${policy}; frame-ancestors 'self'`,
      'X-Content-Type-Options': 'nosniff',
      // Some addresses hold secrets.
      'Referrer-Policy': 'same-origin',
      'Cache-Control': 'no-store',
    })
    .type('text/html')
    .send(`<!doctype html>\n${document.text}`)
}

interface Parts {
  readonly entrance: Entrance
  readonly frame: Frame
}

/** Gives a function that shows pages: `show({ path: '/community', show: () => ({ title, body: html`…` }) })`. */
export function showing(service: FastifyInstance, { entrance, frame }: Parts) {
  service.setErrorHandler((error: FastifyError | ServiceError, request, reply) => {
    if (error instanceof ServiceError && error.name === 'LoginRequiredException') {
      return reply.redirect(`/login?next=${encodeURIComponent(request.url)}`, 303)
    }
    const { status, body } = describeError(error, request)
    const content = html`<p>${body.message}</p><p><a class="button" href="/">To the start page</a></p>`
    return send(reply.code(status), frame({ title: 'This didn’t work', body: content }, request))
  })

  return <const Fields extends Codecs>({ path, access, show, fields, submit }: Page<Fields>) => {
    const options = { config: { ...(access && { access }), tokenOptional: 'in the form' } } as const
    const display = async (view: View, reply: FastifyReply) =>
      send(reply, frame(await show(view), view.request))

    service.get(path, options, (request, reply) => display(new View(request, reply, entrance), reply))
    if (!submit) return
    const codec = record(fields ?? ({} as Fields))
    service.post(path, options, async (request, reply) => {
      try {
        return reply.redirect(await submit(read(codec, request.body), request, reply), 303)
      } catch (error) {
        if (!(error instanceof ServiceError)) throw error
        const { message, errors = {} } = error
        const sent = isObject(request.body) ? request.body : {}
        reply.code(errorStatus[error.name])
        return display(new View(request, reply, entrance, { fields: sent, message, errors }), reply)
      }
    })
  }
}
