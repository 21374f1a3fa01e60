import { encoded, record, text } from '@quavella/qutils/codecs'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { read } from '../requests/read.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import { answerTo, providerOf, readAuthorization } from './authorization.ts'
import { askOutside, hearOutside } from './outsideProviders.ts'
import type { SigninProviders } from './SigninProviders.ts'
import { providerNames } from './signinPages.ts'

interface Parts {
  readonly dataFolder: string
  readonly providers: SigninProviders
}

/** Keeps a question in the browser that asks it, until its answer comes. */
const cookie = 'signin_question'
const question = encoded(record({ state: text, nonce: text, verifier: text, appState: text }))

const cookieOf = (request: FastifyRequest) =>
  ({
    path: `/signin/${providerOf(request)}/`,
    sameSite: 'lax',
    secure: 'auto',
    httpOnly: true,
    maxAge: 3600,
  }) as const

const anybody = { config: { access: 'anybody' } } as const

/** Sends somebody to a provider's own page. */
export function askOutsideRoute(service: FastifyInstance, { dataFolder }: Parts) {
  service.get('/signin/:provider/ask', anybody, async (request, reply) => {
    const provider = providerOf(request)
    const { state: appState, origin } = readAuthorization(provider, request, dataFolder)
    const returnAddress = `${origin}/signin/${provider}/answer`
    const asked = await orExplain(request, () => askOutside(provider, returnAddress, dataFolder))
    reply.setCookie(cookie, String(question.write({ ...asked.question, appState })), cookieOf(request))
    return reply.redirect(asked.page.href)
  })
}

/** Where the provider sends them back to. */
export function answerOutsideRoute(service: FastifyInstance, { dataFolder, providers }: Parts) {
  const path = '/signin/:provider/answer'
  service.get(path, anybody, async (request, reply) => {
    const provider = providerOf(request)
    const kept = request.cookies[cookie]
    if (!kept)
      throw new ServiceError('BadRequestException', 'This sign-in is too old. Begin again in the app.')
    reply.clearCookie(cookie, cookieOf(request))
    const { appState, ...asked } = read(question, kept)
    const address = new URL(request.url, request.origin)
    const person = await orExplain(request, () => hearOutside(provider, address, asked, dataFolder))
    const account = person && providers.keep(provider, person)
    return reply.redirect(
      answerTo({ provider, state: appState, origin: request.origin }, account, providers),
      303,
    )
  })
  // A form of another site comes without cookies; the address to which it leads on gets them.
  service.post(path, { config: { access: 'anybody', changesNothing: true } }, async (request, reply) => {
    const fields = Object.entries((request.body ?? {}) as Record<string, string>)
    return reply.redirect(`${request.url}?${new URLSearchParams(fields)}`, 303)
  })
}

/** Says which provider it was that didn't answer as it should; the log says more, but no secrets. */
async function orExplain<Result>(request: FastifyRequest, work: () => Promise<Result>): Promise<Result> {
  try {
    return await work()
  } catch (error) {
    const name = providerNames[providerOf(request)]
    const { message, error: reason = message } = error as Error & { error?: string }
    // Anybody can make up what a provider says, and would write lines of their own into the log.
    console.error(`The sign-in with ${name} failed: ${reason.replaceAll(/\p{C}+/gu, ' ')}`)
    throw new ServiceError(
      'AccessDeniedException',
      `The sign-in with ${name} didn’t work. Try again in the app.`,
    )
  }
}
