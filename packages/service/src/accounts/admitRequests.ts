import { isObject } from '@quavella/qutils/json'
import { csrfHeader } from '@quavella/qv_api_client/contract/account'
import { sessionCookie } from '@quavella/qv_api_client/contract/cookies'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { networkOf } from '../requests/networkOf.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import { isAuthToken, type Session, type Sessions } from './Sessions.ts'
import type { User } from './User.ts'

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Who may call the route: signed-in users, unless it says "anybody". */
    access?: 'anybody'
    /** When a POST, PUT or DELETE may do without the session's token. */
    tokenOptional?: 'always' | 'signed out' | 'left empty' | 'in the form'
    /** Pages of any site may send forms there, since nothing comes of them but another address. */
    changesNothing?: true
  }
  interface FastifyRequest {
    /** That of the visitor, signed in or not. */
    session: Session | undefined
    /** The signed-in user; refuses the request when there is none. */
    readonly user: User
    /** The web origin as the visitor knows it; addresses in answers begin with it. */
    readonly origin: string
    /** Where the visitor comes from, for counts of what they try. */
    readonly network: string
  }
}

const isChange = ({ method, routeOptions }: FastifyRequest) =>
  ['POST', 'PUT', 'DELETE', 'PATCH'].includes(method) && !routeOptions.config.changesNothing

function needsToken({ session, headers, routeOptions }: FastifyRequest): boolean {
  const { tokenOptional } = routeOptions.config
  if (tokenOptional === 'signed out') return session?.user !== undefined
  if (tokenOptional === 'left empty') return headers[csrfHeader] !== ''
  return tokenOptional !== 'always' && tokenOptional !== 'in the form'
}

/** Finds out who is behind each request, and refuses those that the route is not for. */
export function admitRequests(service: FastifyInstance, sessions: Sessions) {
  service.decorateRequest('session', undefined)
  service.decorateRequest('user', {
    getter() {
      if (this.session?.user) return this.session.user
      throw new ServiceError('LoginRequiredException', 'Log in first.')
    },
  })
  service.decorateRequest('origin', {
    getter() {
      return `${this.protocol}://${this.host}`
    },
  })
  service.decorateRequest('network', {
    getter() {
      return networkOf(this.ip)
    },
  })
  service.addHook('onRequest', async (request) => {
    // Such a form comes without the user's cookies, so its answer would put a new visitor's in their place.
    if (isChange(request) && request.headers['sec-fetch-site'] === 'cross-site') {
      throw new ServiceError('AccessDeniedException', 'Pages of other sites may change nothing here.')
    }
    const secret = /(?:^|&)s=([\w-]+)$/.exec(request.cookies[sessionCookie] ?? '')?.[1]
    if (secret) request.session = sessions.find(secret)
    if (request.routeOptions.config.access !== 'anybody') void request.user
    if (
      isChange(request) &&
      needsToken(request) &&
      !isAuthToken(request.session, request.headers[csrfHeader])
    ) {
      throw new ServiceError('AccessDeniedException', `The header ${csrfHeader} is not that of the session.`)
    }
  })
  // By now the form has been read.
  service.addHook('preValidation', async (request) => {
    const { session, body, routeOptions } = request
    if (!isChange(request) || routeOptions.config.tokenOptional !== 'in the form') return
    if (isObject(body) && isAuthToken(session, body.authtoken)) return
    throw new ServiceError('AccessDeniedException', 'This page was out of date. Load it anew and try again.')
  })
}
