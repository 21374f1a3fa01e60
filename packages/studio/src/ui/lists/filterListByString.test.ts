/*
 * Runs one short list of names through the filter, with queries that keep some of it, nothing or
 * the whole.
 */
import { expect, test } from 'vitest'
import { filterListByString } from './filterListByString.ts'

const pianos = ['Grand Piano', 'Piano Loop', 'Grand Organ']

test.each([
  ['pia', ['Grand Piano', 'Piano Loop']],
  ['gr  PIA', ['Grand Piano']],
  ['piano grand', ['Grand Piano']],
  ['pianos', []],
  ['', pianos],
  [undefined, pianos],
])('%j finds %j', (query, expected) => {
  expect(filterListByString(pianos, query, (name) => name)).toEqual(expected)
})
