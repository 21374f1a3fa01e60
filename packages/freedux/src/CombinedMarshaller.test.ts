/*
 * Writes commands to their journal forms and reads them back, through one `CombinedMarshaller`
 * made of two declared field lists and one handwritten marshaller. The tests fix the exact JSON,
 * the lookup by exact command type, and the messages for forms or values that have to be refused.
 * The last one checks the JSON form of `Originator`.
 */
import { flag, integer, number, optional, text } from '@quavella/qutils/codecs'
import { expect, test } from 'vitest'
import { CombinedMarshaller } from './CombinedMarshaller.ts'
import { Command } from './Command.ts'
import { Originator } from './JournalEntry.ts'
import { journaled } from './journaled.ts'
import { marshaller } from './Marshaller.ts'

class SetVolume extends journaled('SetVolume', { trackId: text, volume: number }) {}
class SetServerId extends journaled('SetServerId', {
  serverId: optional(text),
  version: integer,
  own: flag,
}) {}
/**
 * Inherits all of `SetVolume`, its static `marshaller` included, and is still not journaled,
 * because lookup goes by the exact constructor.
 */
class LouderStill extends SetVolume {}
class Unwritten extends Command {}
class Marked extends Command {}

/**
 * The handwritten marshaller returns a `type` of its own to show that the registered name, `Mark`,
 * replaces it.
 */
const journal = new CombinedMarshaller([
  SetVolume.marshaller,
  SetServerId.marshaller,
  marshaller(
    Marked,
    'Mark',
    () => ({ type: 'something else', isMarked: true }),
    () => new Marked(),
  ),
])

test('commands are read back from their journal form', () => {
  const commands = [
    new SetVolume({ trackId: 'a', volume: -1.5 }),
    new SetServerId({ serverId: undefined, version: 3, own: true }),
    new Marked(),
  ]
  const forms = journal.marshal(commands)
  // Compares text and not objects, so the order of the keys counts too. An undefined `serverId` is
  // written as null, which keeps the key in the JSON.
  expect(JSON.stringify(forms)).toBe(
    '[{"trackId":"a","volume":-1.5,"type":"SetVolume"},' +
      '{"serverId":null,"version":3,"own":true,"type":"SetServerId"},' +
      '{"type":"Mark","isMarked":true}]',
  )
  // The null `serverId` comes back as undefined.
  expect(journal.unmarshal(forms)).toEqual(commands)
})

test('only the exact command types are journaled', () => {
  const louder = new LouderStill({ trackId: 'a', volume: 1 })
  expect([new Marked(), louder, new Unwritten()].map((command) => journal.isMarshallable(command))).toEqual([
    true,
    false,
    false,
  ])
  // Commands are written in order, so the message names `Unwritten`, the first without a
  // marshaller, and not `LouderStill` after it.
  expect(() => journal.marshal([new Marked(), new Unwritten(), louder])).toThrow(
    'No marshaller for Unwritten',
  )
})

test.each([
  ['no type', { trackId: 'a' }, 'No marshaller for null'],
  ['an unknown type', { type: 'Sing' }, 'No marshaller for Sing'],
  ['a missing key', { type: 'SetVolume', trackId: 'a' }, 'SetVolume "volume": Not a number: undefined'],
  ['a wrong kind', { type: 'SetVolume', trackId: 7, volume: 1 }, 'SetVolume "trackId": Not a text: 7'],
  ['a real version', { type: 'SetServerId', version: 1.5, own: true }, 'Not an integer: 1.5'],
  ['a number as a flag', { type: 'SetServerId', version: 1, own: 1 }, 'Not a truth value: 1'],
])('refuses %s', (_, form, message) => {
  // The expected message may be just a part of the real one. The forms with a wrong `version` or
  // `own` have no `serverId` either, but that key is optional and is not what they are refused
  // for.
  expect(() => journal.unmarshal([form])).toThrow(message)
})

test('a number that JSON cannot hold is never written', () => {
  // `JSON.stringify` would turn NaN into null without complaint, and the entry could not be read
  // back, so writing has to fail.
  expect(() => journal.marshal([new SetVolume({ trackId: 'a', volume: Number.NaN })])).toThrow('Not a number')
})

test('originators', () => {
  expect(Originator.fromJson({ userId: null, name: 'Ada' })).toEqual(
    new Originator({ userId: undefined, name: 'Ada' }),
  )
  expect(Originator.empty.toJson()).toEqual({ userId: null, name: '' })
  // A text of digits is not converted to a number.
  expect(() => Originator.fromJson({ userId: '17', name: null })).toThrow('Not an integer: "17"')
})
