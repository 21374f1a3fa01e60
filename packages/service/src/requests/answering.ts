import { type Codecs, record, type Values } from '@quavella/qutils/codecs'
import { isObject } from '@quavella/qutils/json'
import type { Call, Content } from '@quavella/qv_api_client/contract/call'
import type { FastifyInstance, FastifyReply, FastifyRequest, RouteShorthandOptions } from 'fastify'
import { read } from './read.ts'

/** Whatever is not JSON a handler sends by itself. */
type Answered<Answer> = Answer extends Content ? FastifyReply : Answer

type NameIn<Wanted> = Wanted extends unknown ? keyof Wanted : never
type MemberOf<Wanted, Name> = Wanted extends { readonly [Same in Name & PropertyKey]?: infer Member }
  ? Member
  : never

/** Compiles for no answer that has members which the contract lacks, at any depth. */
type Exactly<Wanted, Given> = Given extends FastifyReply
  ? Given
  : Given extends readonly (infer Item)[]
    ? readonly Exactly<Wanted extends readonly (infer Known)[] ? Known : never, Item>[]
    : Given extends object
      ? {
          readonly [Name in keyof Given]: Name extends NameIn<Wanted>
            ? Exactly<MemberOf<Wanted, Name>, Given[Name]>
            : never
        }
      : Given

/** Adds an address to the service, which works with some parts of it. */
export type Route<Parts> = (service: FastifyInstance, parts: Parts) => void

/**
 * Gives a function that answers a call of the contract, a row in a list of routes:
 * `answer(folderCalls.create, async ({ name }, { user }, { folders }) => …)`. What the handler reads and answers is
 * what the contract says, or it does not compile.
 */
export const answering =
  <Parts>(options: RouteShorthandOptions = {}) =>
  <Fields extends Codecs, Answer, const Given extends Answered<Answer>>(
    { method, path, sends, fields }: Call<Fields, Answer>,
    handle: (
      fields: Values<Fields>,
      request: FastifyRequest,
      parts: Parts,
      reply: FastifyReply,
    ) => Promise<Given & Exactly<Answer, Given>>,
  ): Route<Parts> => {
    const codec = record(fields)
    return (service, parts) =>
      service.route({
        ...options,
        method,
        url: path,
        async handler(request, reply) {
          const sent = sends === 'query' ? request.query : request.body
          const all = isObject(sent) ? { ...sent, ...(request.params as object) } : request.params
          const answer: unknown = await handle(read(codec, all), request, parts, reply)
          // A text by itself would be taken for the whole body, and null for none.
          return typeof answer === 'string' || answer === null
            ? reply.type('application/json').send(JSON.stringify(answer))
            : answer
        },
      })
  }

/** Adds a list of routes, which work with the same parts. */
export function addRoutes<Parts>(
  service: FastifyInstance,
  routes: readonly Route<Parts>[],
  parts: NoInfer<Parts>,
) {
  for (const add of routes) add(service, parts)
}
