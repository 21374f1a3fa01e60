/*
 * Checks which path a request is traced under: ids are cut out where a rule matches, other
 * addresses keep their path, and the app's own sounds and unreadable addresses give nothing.
 */
import { expect, test } from 'vitest'
import { Origins } from './Origins.ts'
import { toTraceUri } from './toTraceUri.ts'

test.each([
  ['http://o.test/api/projectjournals/p1/entries?count=1', '/api/projectjournals/'],
  ['http://o.test/user-assets/bloburl3/p1/7.ogg', '/user-assets/bloburl3/'],
  ['http://o.test/api/livecollaboration/p1/key', '/api/livecollaboration/key'],
  ['http://o.test/api/talkbox/threads/42/replies', '/api/talkbox/threads/**/replies'],
  ['http://o.test/static/preset/guitar38/preview.ogg', '/static/preset/preview.ogg'],
  ['http://o.test/static/loop/brk-126/loop.json', '/static/loop/'],
  ['http://o.test/mixes/p1/3.ogg', '/mixes/'],
  ['http://storage.test/upload/5fd1c7', '/upload/'],
  ['http://storage.test/upload/storage/v1/b/qvuau/o?name=a', '/upload/storage/v1/b/qvuau/o'],
  ['http://o.test/api/user/getMe1/', '/api/user/getMe1/'],
  ['http://other.test/api/projectjournals/p1', '/api/projectjournals/p1'],
  ['http://o.test/app/audio/ir2/hall.wav', undefined],
  ['not an address', undefined],
])('%s is traced as %s', (url, path) => {
  // The static origin lies below the web origin here, so a static address starts with both.
  // `toTraceUri` reads `Origins` at each call, which is why they can be set inside the test.
  const origins = { web: 'http://o.test', static: 'http://o.test/static', storage: 'http://storage.test' }
  Object.assign(Origins, origins)
  expect(toTraceUri(url)?.pathname).toBe(path)
})
