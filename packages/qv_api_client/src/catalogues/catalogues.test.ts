/*
 * Runs the loop and preset APIs against a local HTTP server and checks what they send and what
 * they make of the answers. The API objects are shared by the tests, but `serve` points the
 * origins at a new set of answers, so each test has to await it before its first call. Parsing
 * happens on the calling thread, through `DefaultJsonParser`.
 */
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { answerFrom, bodyOf } from '@quavella/qapirequest/testing/answerFrom'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { day } from '@quavella/qutils/durations'
import { expect, test } from 'vitest'
import type * as wire from '../contract/catalogue.ts'
import { DefaultJsonParser } from './JsonParser.ts'
import { LoopApi } from './LoopApi.ts'
import { Preset1 } from './Preset1.ts'
import { PresetApi } from './PresetApi.ts'

const parser = new DefaultJsonParser()
const loops = new LoopApi(new HttpClient(), parser)
const presets = new PresetApi(new HttpClient(), parser)

/** Answers by path and query; everything else is unknown. */
async function serve(answers: Readonly<Record<string, unknown>>) {
  const calls: string[] = []
  Origins.web = await answerFrom(async (request, response) => {
    calls.push(`${request.method} ${request.url} ${await bodyOf(request)}`)
    const answer = answers[request.url ?? '']
    response.writeHead(answer === undefined ? 404 : 200).end(JSON.stringify(answer))
  })
  // Both origins lead to the same server, so one list of calls shows the order in which they were
  // asked.
  Origins.static = `${Origins.web}/static`
  return calls
}

/**
 * Changes are keyed by position in the row: `{ 3: 'Am' }` sets the key and leaves the rest.
 */
const loop = (changes: Readonly<Record<number, unknown>>) =>
  Object.assign(['brk-126', 'Street', 1, '', 126, 4, '', 0, 0, [], [], null, 0, 2, 0, null], changes)

test('loops have the names, keys and tracks that their rows say', async () => {
  // The first row has 15 entries, the fewest that are accepted. Without entry 15 it has no time of
  // creation and so is not new, and its length of 0 beats is read as 4. The creation times of 13
  // and 15 days ago lie on either side of the fortnight that counts as new.
  const rows = [
    [7, 'Riff', 1, 'Am', 90, 0, '', 0, 0, ['Funk', 'Élan'], [], null, 0, 2, null],
    loop({ 10: ['C', 'G', '?'], 15: new Date(Date.now() - 13 * day).toISOString() }),
    loop({ 2: 2, 7: 1, 13: 9, 15: new Date(Date.now() - 15 * day).toISOString() }),
    loop({ 2: 2, 3: 'Am' }),
  ]
  await serve({ '/api/loop/search4/?view=public': rows, '/api/loop/getLoop1/?id=7': rows[0] })
  const [riff, street, drums, keys] = await loops.callSearchApi('public')
  const Am = MusicKey.getByShortName('Am')
  expect(riff).toMatchObject({ id: '7', type: 'audio', key: Am, lengthInBeats: 4, tags: ['funk', 'elan'] })
  expect(riff).toMatchObject({ isOneShot: false, isNew: false, status: 'published', lowestTransposition: -5 })
  expect(riff?.nameWithBracketedChord).toBe('Riff [Am]')
  // A copy can change its key, but `catalogueKey` stays as it was read.
  expect(riff?.copy({ key: undefined, bpm: 120 })).toMatchObject({ catalogueKey: Am, bpm: 120 })
  expect((await loops.getLoop1('7')).equals(riff)).toBe(true)

  // The entry `?` is no chord and is dropped; the first of the others becomes the target chord.
  expect(street?.chords.join()).toBe('C,G')
  expect(street).toMatchObject({ displayNameInLoopSelector: 'Street C', isNew: true })
  // Status 9 lies outside the list of four, which gives `undefined`. With neither chords nor key
  // there is nothing to put in brackets.
  expect(drums).toMatchObject({
    isOneShot: true,
    isNew: false,
    status: undefined,
    nameWithBracketedChord: 'Street',
  })
  // Audio is a loop track whatever its key; among note loops the key decides between keyboard and
  // drums.
  expect([street, drums, keys].map((loop) => loop?.trackType.typeCode)).toEqual(['t', 'd', 'k'])
})

test.each([
  ['a short row', loop({}).slice(0, 14)],
  ['a name that is no text', loop({ 1: null })],
])('%s fails the view', async (_, row) => {
  // The bad row follows a good one, which shows that a single unreadable row rejects the whole
  // view.
  await serve({ '/api/loop/search4/?view=user': [loop({}), row] })
  await expect(loops.callSearchApi('user')).rejects.toThrow(TypeError)
})

const preset = (changes: object = {}) => ({
  id: 'p9',
  name: 'Keyboards/Piano/Grand Felt',
  preview: true,
  engine: 'synth84',
  channelParams: { v: 1, fx: [], soloed: 1, muted: 1 },
  ...changes,
})

test('the content of a note loop comes from the static host, or else from the own origin', async () => {
  const content = { v: 1, preset: preset(), noteData: { v: 3, data: ['1.5,C4,0.800,0.250000'] } }
  const published = '/static/loop/l1/loop.json'
  const own = '/user-assets/loop/l1/loop.json'
  // The static copy has version 2, which is refused on reading, so the published loop takes two
  // requests and the unpublished one a single request.
  const calls = await serve({ [published]: { ...content, v: 2 }, [own]: content })
  const { noteData, preset: player } = await loops.loadLoopJsonData1('l1', { isPublished: true })
  expect([noteData.notes[0]?.beat, player.name]).toEqual([1.5, 'Keys/Piano/Grand Felt'])
  await loops.loadLoopJsonData1('l1', { isPublished: false })
  expect(calls.map((call) => call.trim())).toEqual([`GET ${published}`, `GET ${own}`, `GET ${own}`])

  // Now the static path answers 404, and the version error of the own origin is the one that comes
  // through.
  await serve({ [own]: { ...content, v: 2 } })
  await expect(loops.loadLoopJsonData1('l1', { isPublished: true })).rejects.toThrow(
    'Oops, to load this loop you need to update the app.',
  )
})

test('presets that cannot be used are left out', async () => {
  // Each entry spoils an otherwise usable preset; `sampler1` fails because no sampled instrument
  // is named.
  const unusable = [
    { id: '' },
    { id: null, name: '' },
    { engine: 'organ' },
    { channelParams: {} },
    { channelParams: null },
    { engine: 'sampler1' },
  ]
  // An engine of `null` is allowed and is read as `undefined`.
  const usable = [{}, { engine: null }, { engine: 'bass808', sampledInstrumentId: 'bass1' }]
  const instruments = [
    { id: 'bass1', statusString: 'suspended' },
    { id: 'piano1', statusString: 'archived' },
  ]
  await serve({
    '/api/preset/getPresetsAndInstruments1/?view=user': {
      presets: [...unusable, ...usable].map(preset),
      instruments,
    },
  })
  const view = await presets.getPresetsAndInstruments1('user')
  expect(view.presets.map(({ engine }) => engine)).toEqual(['synth84', undefined, 'bass808'])
  expect(view.presets[0]).toBeInstanceOf(Preset1)
  expect(view.instruments.map(({ statusString }) => statusString)).toEqual(['suspended', 'private'])
})

// `Drums/Kit` has only one slash, so its category path is empty and the whole translated name is
// the last part. Slashes after the second stay in the short name.
test.each([
  ['Keyboards/Piano/Grand Felt', ['Keys', 'Piano', 'Grand Felt']],
  ['Drums/Kit', ['', 'Drums & Machines/Kit']],
  ['Guitar and Bass/Bass - Synth/Reese', ['Bass & 808s', 'Bass - Synth', 'Reese']],
  ['Keys/Piano/Soft/Loud', ['Keys', 'Piano', 'Soft/Loud']],
])('the preset %s stands at %o', (name, parts) => {
  expect(Preset1.fromJson(preset({ name })).nameParts).toEqual(parts)
})

test('a preset is saved as the service keeps presets, and deleted', async () => {
  const calls = await serve({ '/api/preset/save1': preset({ created: 5 }), '/api/preset/delete1?id=p9': {} })
  const ours = Preset1.fromJson(preset({ created: 3, publishedAt: 4 }))
  expect(ours.getPreviewUrl()).toBe(`${Origins.web}/user-assets/preset-preview/p9/s.ogg`)
  expect(await presets.save1(ours.withoutSoloMute())).toMatchObject({ created: 5 })
  await presets.delete1('p9')
  // There is no `created`, and fields without a value are written as `null`. The texts are
  // compared, so the order of the keys counts too.
  const sent = {
    id: 'p9',
    name: 'Keys/Piano/Grand Felt',
    statusString: '',
    preview: true,
    engine: 'synth84',
    channelParams: { v: 1, fx: [], soloed: 0, muted: 0 },
    engineParams: null,
    quickControls: null,
    sampledInstrumentId: null,
    publishedAt: 4,
  } satisfies Record<keyof typeof wire.presetCalls.save.fields, unknown>
  expect(calls).toEqual([
    `PUT /api/preset/save1 ${JSON.stringify(sent)}`,
    'DELETE /api/preset/delete1?id=p9 ',
  ])
  // `withoutSoloMute` works on a copy, so the original is still soloed.
  expect(ours.channelParams).toMatchObject({ soloed: 1 })
})
