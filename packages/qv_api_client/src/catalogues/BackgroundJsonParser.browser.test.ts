/*
 * Holds the worker-based parser to the results and failures of the direct one, which serves as the
 * reference.
 */
import { expect, test } from 'vitest'
import { BackgroundJsonParser } from './BackgroundJsonParser.ts'
import { DefaultJsonParser } from './JsonParser.ts'

const [background, direct] = [new BackgroundJsonParser(), new DefaultJsonParser()]
/**
 * Encodes afresh for each call, because the background parser transfers the buffer to its worker
 * and leaves the caller's bytes empty.
 */
const bytes = (text: string) => new TextEncoder().encode(text)
const row = ['brk-126', 'Street', 1, 'Am', 126, 4, '', 0, 0, ['Élan'], ['C'], null, 0, 2, 0]
const preset = { id: 'p9', name: 'Keyboards/Piano/Felt', channelParams: { v: 1, fx: [] } }

test('gives what the other parser gives, for several documents at once', async () => {
  const loops = JSON.stringify([row])
  const presets = JSON.stringify({ presets: [preset], instruments: [{ id: 'piano1' }] })
  // Both calls start together on one parser, whose queue keeps the second from replacing the
  // message handler of the first.
  const [read, readPresets] = await Promise.all([
    background.parse(bytes(loops), 'loops'),
    background.parse(bytes(presets), 'presetsAndInstruments'),
  ])
  expect(read).toEqual(await direct.parse(bytes(loops), 'loops'))
  expect(readPresets).toEqual(await direct.parse(bytes(presets), 'presetsAndInstruments'))
})

test.each(['{}', '[{', '[[]]'])('fails on %s as the other parser does', async (json) => {
  // Turns the rejection into a value, to compare with the error that comes back from the worker.
  const failure = await direct.parse(bytes(json), 'loops').catch((error) => error)
  await expect(background.parse(bytes(json), 'loops')).rejects.toEqual(failure)
})
