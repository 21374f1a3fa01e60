import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { sessionLife } from './Sessions.ts'
import type { User } from './User.ts'

const cookie = 'known_device'
const mostUsers = 20

interface Device {
  readonly id: string
  /** The latest first. */
  readonly users: readonly string[]
}

/** Who has signed in on a device. The device keeps that itself, also when they have left, and can't change it. */
export class KnownDevices {
  readonly #key: string

  /** The key signs what devices keep. */
  constructor(key: string) {
    this.#key = key
  }

  remember(request: FastifyRequest, reply: FastifyReply, user: User) {
    const { id, users } = this.#read(request) ?? { id: randomBytes(16).toString('base64url'), users: [] }
    const others = users.filter((other) => other !== `${user.id}`)
    const content = `${id}.${[user.id, ...others].slice(0, mostUsers).join('_')}`
    reply.setCookie(cookie, `${content}.${this.#sign(content).toString('base64url')}`, {
      path: '/',
      sameSite: 'lax',
      secure: 'auto',
      httpOnly: true,
      maxAge: sessionLife / 1000,
    })
  }

  /** The device's id, if the user has signed in on it. */
  find(request: FastifyRequest, user: User): string | undefined {
    const device = this.#read(request)
    return device?.users.includes(`${user.id}`) ? device.id : undefined
  }

  #read({ cookies }: FastifyRequest): Device | undefined {
    const [id = '', users = '', signature = ''] = cookies[cookie]?.split('.') ?? []
    const expected = this.#sign(`${id}.${users}`)
    const given = Buffer.from(signature, 'base64url')
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined
    return { id, users: users.split('_') }
  }

  #sign(content: string): Buffer {
    return createHmac('sha256', this.#key).update(content).digest()
  }
}
