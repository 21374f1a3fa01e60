import { sessionCookie, signedInCookie } from '@quavella/qv_api_client/contract/cookies'
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { KnownDevices } from './KnownDevices.ts'
import { type Session, type Sessions, sessionLife } from './Sessions.ts'
import type { User } from './User.ts'

const cookie = { path: '/', sameSite: 'lax', secure: 'auto', encode: String } as const

/** Lets visitors in and out, whichever way they come. */
export class Entrance {
  readonly #sessions: Sessions
  readonly #devices: KnownDevices

  constructor(sessions: Sessions, devices: KnownDevices) {
    this.#sessions = sessions
    this.#devices = devices
  }

  /** Names the visitor's device, if the user has been signed in on it. */
  findDevice(request: FastifyRequest, user: User): string | undefined {
    return this.#devices.find(request, user)
  }

  /** The visitor's session, signed in or not, for another year. */
  welcome(request: FastifyRequest, reply: FastifyReply): Session {
    if (request.session) this.#sessions.renew(request.session)
    request.session ??= this.#sessions.start()
    this.#giveCookies(request, reply, request.session)
    return request.session
  }

  /** Under a new secret, so that nobody who knew the old one gets in. */
  signIn(request: FastifyRequest, reply: FastifyReply, user: User): Session {
    if (request.session) this.#sessions.end(request.session)
    request.session = this.#sessions.start(user)
    this.#giveCookies(request, reply, request.session)
    return request.session
  }

  /** For somebody whom a provider or a learning platform has named. */
  signInFromElsewhere(request: FastifyRequest, reply: FastifyReply, user: User) {
    this.#sessions.vouchFor(this.signIn(request, reply, user))
  }

  signOut(request: FastifyRequest, reply: FastifyReply) {
    if (request.session) this.#sessions.end(request.session)
    request.session = undefined
    for (const name of [sessionCookie, signedInCookie]) reply.clearCookie(name, cookie)
  }

  #giveCookies(request: FastifyRequest, reply: FastifyReply, { secret, user }: Session) {
    const lasting = { ...cookie, maxAge: sessionLife / 1000 }
    const who = user && `userId=${user.id}`
    reply.setCookie(sessionCookie, who ? `${who}&s=${secret}` : `s=${secret}`, { ...lasting, httpOnly: true })
    if (who) reply.setCookie(signedInCookie, who, lasting)
    // It may be left from a session that has ended elsewhere.
    else reply.clearCookie(signedInCookie, cookie)
    if (user) this.#devices.remember(request, reply, user)
  }
}
