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

/**
 * Gives a function that answers calls of the contract: `answer(folderCalls.create, async ({ name }, { user }) => …)`.
 * What the handler reads and answers is what the contract says, or it does not compile.
 */
export const answering =
  (service: FastifyInstance, options: RouteShorthandOptions = {}) =>
  <Fields extends Codecs, Answer, const Given extends Answered<Answer>>(
    { method, path, sends, fields }: Call<Fields, Answer>,
    handle: (
      fields: Values<Fields>,
      request: FastifyRequest,
      reply: FastifyReply,
    ) => Promise<Given & Exactly<Answer, Given>>,
  ) => {
    const codec = record(fields)
    service.route({
      ...options,
      method,
      url: path,
      async handler(request, reply) {
        const sent = sends === 'query' ? request.query : request.body
        const all = isObject(sent) ? { ...sent, ...(request.params as object) } : request.params
        const answer: unknown = await handle(read(codec, all), request, reply)
        // A text by itself would be taken for the whole body.
        return typeof answer === 'string'
          ? reply.type('application/json').send(JSON.stringify(answer))
          : answer
      },
    })
  }
