/*
 * Checks how thrown values turn into text: the message, the frames worth showing, then the chain
 * of causes. The stacks are written by hand, so the expected texts depend neither on the engine
 * nor on where the tests run.
 */
import { expect, test } from 'vitest'
import { describeError } from './describeError.ts'

/**
 * The first line repeats the error's text, as V8 does. It is no frame, so the description drops it
 * from the stack and takes the message from `String(error)`; otherwise the message would appear
 * twice.
 */
const withStack = (error: Error, ...frames: string[]) =>
  Object.assign(error, { stack: [String(error), ...frames].join('\n') })

test('tells the causes, each with the frames of our own code', () => {
  // Only `read` survives: the other frames match `<anonymous>`, `node_modules` and `node:` in
  // turn.
  const cause = withStack(
    new TypeError('no body'),
    '    at read (/app/read.ts:3:1)',
    '    at Array.map (<anonymous>)',
    '    at run (/app/node_modules/library/index.js:1:1)',
    '    at process.processTicksAndRejections (node:internal/process/task_queues:105:5)',
  )
  const error = withStack(new Error('not loaded', { cause }), '    at load (/app/load.ts:1:2)')
  expect(describeError(error)).toBe(
    [
      'Error: not loaded',
      '    at load (/app/load.ts:1:2)',
      'Caused by: TypeError: no body',
      '    at read (/app/read.ts:3:1)',
    ].join('\n'),
  )
})

test.each([
  [
    'a stack of libraries alone stays whole',
    withStack(new Error('late'), '    at run (/app/node_modules/library/index.js:1:1)'),
    'Error: late\n    at run (/app/node_modules/library/index.js:1:1)',
  ],
  [
    'frames as other engines write them',
    Object.assign(new Error('late'), { stack: 'load@https://studio/load.js:1:2\nmap@[native code]\n' }),
    'Error: late\nload@https://studio/load.js:1:2',
  ],
  [
    'a text that carries a printed stack',
    'remote failure\n    at answer (/app/service.ts:1:1)\n    at listen (node:http:1:1)',
    'remote failure\n    at answer (/app/service.ts:1:1)',
  ],
  ['nothing but null', null, 'null'],
  ['an object without a text form', Object.create(null), 'an error without a text form'],
])('%s', (_, error, expected) => {
  expect(describeError(error)).toBe(expected)
})

test('a circle of causes ends', () => {
  const error = withStack(new Error('round'))
  // The second round finds the error already described and stops, so no "Caused by" follows.
  error.cause = error
  expect(describeError(error)).toBe('Error: round')
})
