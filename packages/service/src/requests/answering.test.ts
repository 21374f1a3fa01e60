/*
 * Drives routes made by `answering` through a Fastify service, with requests injected rather than
 * sent over a network. Each test begins with a new service, which has `sendError` for failures and
 * a parser for URL-encoded forms. A test must add its route before it injects anything, because
 * Fastify takes no more routes once it is ready. What the contract's types forbid is left to the
 * type check; the rest is judged by the answers.
 */
import forms from '@fastify/formbody'
import { flag, integer, list, listUpTo, record, text, textUpTo } from '@quavella/qutils/codecs'
import { answers, get, post, postForm } from '@quavella/qv_api_client/contract/call'
import fastify, { type FastifyInstance } from 'fastify'
import { beforeEach, expect, test } from 'vitest'
import { addRoutes, answering, type Route } from './answering.ts'
import { sendError } from './ServiceError.ts'

interface Song {
  readonly id: string
  readonly state: 'new' | 'old'
  readonly parts: readonly { readonly name: string }[]
  readonly length?: number | null
}
const song = get('/songs/:id', { id: text, page: integer }, answers<Song>())
const fields = { id: integer, isLoud: flag, names: listUpTo(2, textUpTo(3)) }

let service: FastifyInstance
const answer = answering()
beforeEach(async () => {
  service = fastify()
  service.setErrorHandler(sendError)
  await service.register(forms)
})

const add = (route: Route<unknown>) => addRoutes(service, [route], undefined)

test('a route reads and answers what the contract says, or does not compile', async () => {
  add(answer(song, async ({ id, page }) => ({ id, state: 'new', parts: [{ name: `${page}` }] })))
  // The id comes from the path and `page` from the query. `more` belongs to no field of the
  // contract and does not get the request refused.
  expect((await service.inject('/songs/7?page=2&more=1')).json()).toEqual({
    id: '7',
    state: 'new',
    parts: [{ name: '2' }],
  })
  // This is only type-checked and never called. An expected error that does not occur is a compile
  // error itself, so a looser `Exactly` shows in the type check, not in the test run.
  const wrong = () => {
    // @ts-expect-error: there is no such field
    answer(song, async ({ name }) => ({ id: name, state: 'new', parts: [] }))
    // @ts-expect-error: a member is missing
    answer(song, async ({ id }) => ({ id, parts: [] }))
    // @ts-expect-error: another value
    answer(song, async ({ id }) => ({ id, state: 'gone', parts: [] }))
    // @ts-expect-error: a member too many
    answer(song, async ({ id }) => ({ id, state: 'new', parts: [], password: '' }))
    // @ts-expect-error: the same further inside
    answer(song, async ({ id }) => ({ id, state: 'new', parts: [{ name: '', secret: '' }] }))
    // @ts-expect-error: nothing is to be told
    answer(post('/', {}), async () => ({ id: 1 }))
    // @ts-expect-error: a place in the path needs a field
    get('/songs/:id', { page: integer })
  }
  expect(wrong).toBeTypeOf('function')
})

// A form carries nothing but text, so its list travels as JSON within one field. The "1" inside
// must stay a text in both rows, while the id becomes the number 7.
test.each([
  ['JSON', post('/', fields), { id: 7, isLoud: true, names: ['1', 'b'] }],
  ['a form', postForm('/', fields), new URLSearchParams({ id: '7', isLoud: 'true', names: '["1","b"]' })],
])('%s holds values of all kinds', async (_, call, sent) => {
  const read: unknown[] = []
  add(
    answer(call, async (values) => {
      read.push(values)
      return {}
    }),
  )
  const isForm = sent instanceof URLSearchParams
  const headers = { 'content-type': isForm ? 'application/x-www-form-urlencoded' : 'application/json' }
  const payload = isForm ? String(sent) : sent
  expect((await service.inject({ method: 'POST', url: '/', headers, payload })).json()).toEqual({})
  // One entry also proves that the handler ran just once.
  expect(read).toEqual([{ id: 7, isLoud: true, names: ['1', 'b'] }])
})

test('all fields that do not fit are answered at once, without their values', async () => {
  add(answer(post('/', { ...fields, notes: list(record({ pitch: text })) }), async () => ({})))
  const post1 = async (payload?: object) => {
    const { statusCode, body } = await service.inject({
      method: 'POST',
      url: '/',
      ...(payload && { payload }),
    })
    return [statusCode, JSON.parse(body)]
  }
  const errors = {
    id: ['This must be an integer.'],
    isLoud: ['This must be a truth value.'],
    names: ['This must be a text of at most 3 characters.'],
    notes: ['This must be an object with a text as "pitch".'],
  }
  const name = 'ApiValidationException'
  const message = 'Refused: id, isLoud, names, notes.'
  // As JSON, '7' and 'true' stay texts and do not fit, though a form may send them so. "secret"
  // has 6 characters where 3 are allowed. The first note fits and the second does not, which gives
  // one sentence for the whole list.
  const sent = { id: '7', isLoud: 'true', names: ['secret'], notes: [{ pitch: 'C3' }, { pitch: 4 }] }
  expect(await post1(sent)).toEqual([400, { name, message, errors }])
  // No body at all, and a list in place of an object, must end as refusals too and not as failures
  // of the service.
  expect(await post1()).toMatchObject([400, { name }])
  expect(await post1([])).toMatchObject([400, { name }])
})

test('a text is answered as JSON', async () => {
  // Sent as it is, this text would not be JSON, and `json()` would throw because of the bare
  // quotes.
  add(answer(get('/', {}, answers<string>()), async () => 'a "b"'))
  expect((await service.inject('/')).json()).toBe('a "b"')
})
