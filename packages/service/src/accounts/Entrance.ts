import { sessionCookie, signedInCookie } from '@quavella/qv_api_client/contract/account'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { type Session, type Sessions, sessionLife } from './Sessions.ts'
import type { User } from './User.ts'

const cookie = { path: '/', sameSite: 'lax', secure: 'auto', encode: String } as const

function giveCookies(reply: FastifyReply, { secret, user }: Session) {
  const lasting = { ...cookie, maxAge: sessionLife / 1000 }
  const who = user && `userId=${user.id}`
  reply.setCookie(sessionCookie, who ? `${who}&s=${secret}` : `s=${secret}`, { ...lasting, httpOnly: true })
  if (who) reply.setCookie(signedInCookie, who, lasting)
  // It may be left from a session that has ended elsewhere.
  else reply.clearCookie(signedInCookie, cookie)
}

/** Lets visitors in and out, whichever way they come. */
export class Entrance {
  readonly #sessions: Sessions

  constructor(sessions: Sessions) {
    this.#sessions = sessions
  }

  /** The visitor's session, signed in or not, for another year. */
  welcome(request: FastifyRequest, reply: FastifyReply): Session {
    if (request.session) this.#sessions.renew(request.session)
    request.session ??= this.#sessions.start()
    giveCookies(reply, request.session)
    return request.session
  }

  /** Under a new secret, so that nobody who knew the old one gets in. */
  signIn(request: FastifyRequest, reply: FastifyReply, user: User) {
    if (request.session) this.#sessions.end(request.session)
    request.session = this.#sessions.start(user)
    giveCookies(reply, request.session)
  }

  signOut(request: FastifyRequest, reply: FastifyReply) {
    if (request.session) this.#sessions.end(request.session)
    request.session = undefined
    for (const name of [sessionCookie, signedInCookie]) reply.clearCookie(name, cookie)
  }
}
